// Runs in a page: the browser's peer connections, kept to their contract.
import { peerConnections } from '../../src/platform/peer-connection';
import { peerContract } from '../contracts/platform-peers';

/** Answers what went wrong. `machine` is where offers are taken. */
async function keepContract(machine: string): Promise<string[]> {
  const broken: string[] = [];
  const call = async (offer: string) => (await fetch(machine, { method: 'POST', body: offer })).text();
  for (const [promise, keep] of Object.entries(peerContract))
    await keep({ connections: peerConnections, call }).catch((error: unknown) => void broken.push(`${promise}: ${String(error)}`));
  return broken;
}

Object.assign(globalThis, { keepContract });
