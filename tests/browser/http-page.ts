// Runs in a page: the browser's HTTP, kept to its contract.
import { eventStreams } from '../../src/platform/event-stream';
import { http } from '../../src/platform/http';
import { httpContract } from '../contracts/platform-http';

/** Answers what went wrong. */
async function keepContract(server: string): Promise<string[]> {
  const broken: string[] = [];
  for (const [promise, keep] of Object.entries(httpContract))
    await keep({ http, eventStreams, server }).catch((error: unknown) => void broken.push(`${promise}: ${String(error)}`));
  return broken;
}

Object.assign(globalThis, { keepContract });
