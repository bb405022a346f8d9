// Runs in a page: the browser's peer connections and what travels on them, kept to their contracts.
import { peerConnections } from '../../../src/platform/peer-connection';
import { base64Contract } from '../../contracts/base64';
import { peerContract } from '../../contracts/platform-peers';

/** Answers what went wrong. `machine` is where offers are taken. */
async function keepContract(machine: string): Promise<string[]> {
  const broken: string[] = [];
  const call = async (offer: string) => (await fetch(machine, { method: 'POST', body: offer })).text();
  const note = (promise: string) => (error: unknown) => void broken.push(`${promise}: ${String(error)}`);
  for (const [promise, keep] of Object.entries(peerContract)) await keep({ connections: peerConnections, call }).catch(note(promise));
  for (const [promise, keep] of Object.entries(base64Contract)) await keep().catch(note(promise));
  return broken;
}

Object.assign(globalThis, { keepContract });
