import { expect, it } from 'vitest';
import { pcCacheOwner } from '../../core/owner-keys';
import { sessionSelection } from './checkpoint-selections';
import { createReadCutPublication, hasCurrentReadCutFacts } from './read-cut';
import type { ReadCut, ReadCutContext } from './read-cut';
import type { SnapshotReceipt } from './snapshot-change';
import { entryIdOf } from './snapshot-format';
import type { SnapshotEntries, SnapshotSelection } from './snapshot-format';

const shared: ReadCutContext = {
  owner: 'pc',
  epoch: 1,
  activeId: 's1',
  consumer: {},
  connection: 1,
  resync: 1,
  boot: 'b',
  scope: 's',
};

/** A receipt for facts that were written by the versions named. */
function receiptOf(
  version: number,
  written: readonly (readonly [SnapshotSelection, number])[],
  changes = written.map(([fact]) => fact),
): SnapshotReceipt {
  const entries: SnapshotEntries = Object.fromEntries(
    written.map(([fact, by]) => [
      entryIdOf(fact),
      { ...fact, storageKey: `${fact.key}${by}`, ownerKey: 'me', savedAt: by, bytes: 1, hash: '', durable: false },
    ]),
  );
  return { version, changes, manifest: { schema: 1, ownerKey: 'me', generation: `${version}`, savedAt: version, entries } };
}

it('keeps its proof while an answer streams into the open session, and into no other', () => {
  const identity = { accountId: 'ann', environment: 'test', accountBaseUrl: 'a', serverBaseUrl: 's', deviceId: 'pc' };
  const owner = pcCacheOwner(identity) ?? '';
  const context = { ...shared, owner };
  const holds = (sessionId: string) => {
    const page = sessionSelection(sessionId, owner);
    const cut: ReadCut = { ...createReadCutPublication(context, receiptOf(1, [[page, 1]]), null), seq: 5, expiresAt: 10 };
    const publication = createReadCutPublication(context, receiptOf(2, [[page, 2]]), cut);
    return hasCurrentReadCutFacts({ cut, publication, current: context, ownerKey: 'me', now: 1, completedCursor: 9, valid: () => true });
  };
  expect([holds('s1'), holds('s2')]).toEqual([true, false]);
});
