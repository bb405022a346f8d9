import { expect, it } from 'vitest';
import { pcCacheOwner } from '../../core/owner-keys';
import { sessionSelection } from './checkpoint-selections';
import {
  createReadCutObservationHandoff,
  createReadCutPublication,
  extendReadCutObservation,
  hasCurrentReadCutFacts,
  hasCurrentReadCutObservationFacts,
} from './read-cut';
import type { ReadCut, ReadCutContext, ReadCutQuestion } from './read-cut';
import type { SnapshotReceipt } from './snapshot-change';
import { entryIdOf } from './snapshot-format';
import type { SnapshotEntries, SnapshotSelection } from './snapshot-format';

const episode = {};
const during: ReadCutContext = {
  owner: 'pc',
  epoch: 1,
  activeId: 's1',
  read: 'r',
  readScope: 'rs',
  source: 1,
  consumer: {},
  connection: 1,
  resync: 1,
  boot: 'b',
  scope: 's',
  episode,
  root: 'root',
};
const after = { ...during, root: null };
const list = { domain: 'sessions', key: 'list' };
const other = { domain: 'sync-list', key: 'all' };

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
  const context = { ...during, owner };
  const holds = (sessionId: string) => {
    const page = sessionSelection(sessionId, owner);
    const cut: ReadCut = { ...createReadCutPublication(context, receiptOf(1, [[page, 1]]), null), seq: 5, expiresAt: 10 };
    const publication = createReadCutPublication(context, receiptOf(2, [[page, 2]]), cut);
    return hasCurrentReadCutFacts({ cut, publication, current: context, ownerKey: 'me', now: 1, completedCursor: 9, valid: () => true });
  };
  expect([holds('s1'), holds('s2')]).toEqual([true, false]);
});

it('accepts a proof from a recovery episode after its root is gone, with the live facts that came since', () => {
  const handoff = createReadCutObservationHandoff(during);
  if (handoff === null) throw new Error('There is an episode.');
  expect(createReadCutObservationHandoff(after)).toBeNull();

  const first = createReadCutPublication(
    during,
    receiptOf(1, [
      [list, 1],
      [other, 1],
    ]),
    null,
  );
  const cut: ReadCut = { ...first, seq: 5, expiresAt: 10 };
  const second = createReadCutPublication(
    after,
    receiptOf(
      2,
      [
        [list, 2],
        [other, 1],
      ],
      [list],
    ),
    first,
  );
  const extended = extendReadCutObservation(second, after, first, handoff);
  const third = createReadCutPublication(
    after,
    receiptOf(
      3,
      [
        [list, 2],
        [other, 1],
      ],
      [],
    ),
    extended,
  );
  const ask = (publication: ReadCutQuestion['publication'], current = after): boolean[] => {
    const question = { cut, publication, current, ownerKey: 'me', now: 1, completedCursor: 5, valid: () => true };
    return [hasCurrentReadCutObservationFacts(question, handoff), hasCurrentReadCutFacts(question)];
  };
  expect([ask(extended), ask(third)]).toEqual([
    [true, false],
    [true, false],
  ]);
  expect(
    ask(
      createReadCutPublication(
        after,
        receiptOf(4, [
          [list, 4],
          [other, 4],
        ]),
        null,
      ),
    ),
  ).toEqual([false, false]);
  expect(ask(extended, { ...after, connection: 2 })).toEqual([false, false]);
  expect(extendReadCutObservation(second, { ...after, epoch: 2 }, first, handoff)).toBeNull();
});
