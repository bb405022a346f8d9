// Runs in a page: the browser's HTTP, kept to its contract.
import { http } from '../../../src/platform/http';
import { httpContract } from '../../contracts/platform-http';

/** Answers what went wrong. */
async function keepContract(server: string): Promise<string[]> {
  const broken: string[] = [];
  for (const [promise, keep] of Object.entries(httpContract))
    await keep({ http, server }).catch((error: unknown) => void broken.push(`${promise}: ${String(error)}`));
  return broken;
}

Object.assign(globalThis, { keepContract });
