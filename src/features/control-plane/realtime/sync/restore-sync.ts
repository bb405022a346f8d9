// What the phone has kept of the last sync: the copy of the list, how far the events were applied, and what they made known of
// sessions that are not open.
import { fieldsOf, isRecord, isText, isWhole, textOr } from '../../../../../lib/json';
import { RECEIPT_STATES } from '../../../../../shared/agent-contract/mobile-sync/view';
import type { Checkpoints } from '../../storage/checkpoints/checkpoints';
import type { DirtyFact, ReceiptFact } from '../../storage/checkpoints/event-facts';
import { CHECKPOINT_SELECTIONS, MODERN_HYDRATION_SELECTIONS } from '../../storage/model/checkpoint-selections';
import { entryIdOf, type CheckpointCursor, type SnapshotSelection } from '../../storage/model/snapshot-format';
import type { CachedList } from '../model/sync-cache/apply-list-reply';
import type { GlobalAuxRecord } from '../model/sync-cache/materialize-aux-reply';

export interface SavedSync {
  readonly cursor?: CheckpointCursor | undefined;
  readonly list?: CachedList | undefined;
  readonly auxVersion: string;
  readonly globalAux?: GlobalAuxRecord | undefined;
  /** By session. */
  readonly dirty: ReadonlyMap<string, DirtyFact>;
  readonly receipts: ReadonlyMap<string, ReceiptFact>;
}

const RECEIPTS: readonly unknown[] = RECEIPT_STATES;

const isPlaced = (fact: unknown) => isText(fieldsOf(fact)['boot']) && isWhole(fieldsOf(fact)['seq']);
const isDirtyFact = (fact: unknown): fact is DirtyFact => isPlaced(fact) && isText(fieldsOf(fact)['cause']);
const isReceiptFact = (fact: unknown): fact is ReceiptFact => {
  const { receipts, queue } = fieldsOf(fact);
  return (
    isPlaced(fact) &&
    isRecord(receipts) &&
    Object.values(receipts).every((receipt) => RECEIPTS.includes(fieldsOf(receipt)['state'])) &&
    Array.isArray(queue) &&
    queue.every((entry) => isText(fieldsOf(entry)['messageId']) && isText(fieldsOf(entry)['text']))
  );
};

const soundEntries = <Fact>(data: unknown, isSound: (fact: unknown) => fact is Fact): ReadonlyMap<string, Fact> =>
  new Map(Object.entries(fieldsOf(data)).filter((entry): entry is [string, Fact] => isSound(entry[1])));

/** Nothing, where nothing was kept or it cannot be trusted. */
export async function loadSavedSync(checkpoints: Checkpoints, owner: string): Promise<SavedSync> {
  const contents = await checkpoints.loadAll(owner, MODERN_HYDRATION_SELECTIONS).catch(() => null);
  const found = new Map(contents?.snapshots.map((fact) => [entryIdOf(fact), fact.data]));
  const dataOf = (selection: SnapshotSelection) => found.get(entryIdOf(selection));
  const { syncList, syncAux, syncGlobalAux, dirtyFacts, receiptFacts } = CHECKPOINT_SELECTIONS;
  const list = dataOf(syncList);
  const globalAux = dataOf(syncGlobalAux);
  return {
    cursor: contents?.checkpoint.cursor,
    list: Array.isArray(fieldsOf(list)['sessions']) ? (list as CachedList) : undefined,
    auxVersion: textOr(fieldsOf(dataOf(syncAux))['version'], ''),
    globalAux: isRecord(globalAux) ? (globalAux as unknown as GlobalAuxRecord) : undefined,
    dirty: soundEntries(dataOf(dirtyFacts), isDirtyFact),
    receipts: soundEntries(dataOf(receiptFacts), isReceiptFact),
  };
}
