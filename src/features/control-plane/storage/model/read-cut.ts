// Whether the facts on disk still are those of one read of the computer.
//
// A read comes with a cut: it reflects every event up to `seq`. Its facts are committed and proven by a receipt. Events then go
// on rewriting a few of them, the live facts; their newer references count as successors of the cut's own. While the proof
// holds, a resync can be completed from the cut without playing the events again.
import { isWhole } from '../../../../../lib/json';
import { workSessionKey } from '../../core/session-target';
import type { SnapshotReceipt } from './snapshot-change';
import { entryIdOf, sameReference } from './snapshot-format';
import type { SnapshotEntries, SnapshotSelection } from './snapshot-format';

/** All that must stay the same for a read to remain valid. Objects are compared by identity. */
export interface ReadCutContext {
  readonly owner: string;
  readonly epoch: number;
  readonly activeId: string | null;
  /** The ledger of the events, and its connection. */
  readonly consumer: object;
  readonly connection: number;
  readonly resync: number;
  readonly boot: string | null;
  readonly scope: string;
}

export interface ReadCutPublication {
  readonly context: ReadCutContext;
  readonly receipt: SnapshotReceipt;
  /** Newer references of live facts, by entry id. */
  readonly successors: SnapshotEntries;
}

export interface ReadCut extends ReadCutPublication {
  readonly seq: number;
  /** By the wall clock. */
  readonly expiresAt: number;
}

export interface ReadCutQuestion {
  readonly cut: ReadCut;
  /** The newest publication. */
  readonly publication: ReadCutPublication | null;
  /** The context of this moment. */
  readonly current: ReadCutContext | null;
  /** Under which the facts are stored. */
  readonly ownerKey: string;
  readonly now: number;
  /** How far the consumer of the events has come. */
  readonly completedCursor: number;
  readonly valid: (receipt: SnapshotReceipt, ownerKey: string, wanted: readonly SnapshotSelection[]) => boolean;
}

const identityFields = [
  'owner',
  'epoch',
  'activeId',
  'consumer',
  'connection',
  'boot',
  'scope',
] as const satisfies readonly (keyof ReadCutContext)[];

export function sameReadCutIdentity(a: ReadCutContext, b: ReadCutContext): boolean {
  return identityFields.every((field) => a[field] === b[field]);
}

export function sameReadCutContext(a: ReadCutContext, b: ReadCutContext): boolean {
  return a.resync === b.resync && sameReadCutIdentity(a, b);
}

/** Binds a commit to the context it was made in. Successors of an earlier publication count on in the same context only. */
export function createReadCutPublication(
  context: ReadCutContext,
  receipt: SnapshotReceipt,
  prior: ReadCutPublication | null,
): ReadCutPublication {
  return succeed(context, receipt, prior !== null && sameReadCutContext(prior.context, context) ? prior : null);
}

export function hasCurrentReadCutFacts(question: ReadCutQuestion): boolean {
  const { cut, publication, current, completedCursor } = question;
  if (publication === null || current === null) return false;
  // Up to the cut nothing has been played since, so a new resync changes nothing.
  const isSame = completedCursor <= cut.seq ? sameReadCutIdentity : sameReadCutContext;
  return isSame(cut.context, current) && isSame(publication.context, current) && factsMatch(question, publication);
}

interface ResyncRequest {
  readonly boot: string | null;
  readonly scope: string;
  readonly generation: number;
  readonly requiredCursor: number;
  readonly unknownSinks: readonly unknown[];
}

interface ConsumerDiagnostics {
  readonly boot: string | null;
  readonly scope: string;
  readonly connectionGeneration: number;
  readonly resyncGeneration: number;
  readonly committedCursor: number;
  readonly unknownSinks: readonly unknown[];
  readonly untrustedLive?: boolean;
  readonly admissionBarrierOrdinal?: number;
}

export interface ReadCutPrefixQuestion extends Omit<ReadCutQuestion, 'completedCursor'> {
  readonly request: ResyncRequest;
  readonly core: ConsumerDiagnostics;
}

/** Up to which event a resync can be completed from the cut; undefined when it must be played. */
export function completedReadCutPrefix({ request, core, ...question }: ReadCutPrefixQuestion): number | undefined {
  const { cut, current } = question;
  const { committedCursor } = core;
  const applies =
    current !== null &&
    request.boot === current.boot &&
    request.scope === current.scope &&
    request.generation === current.resync &&
    core.boot === current.boot &&
    core.scope === current.scope &&
    core.connectionGeneration === current.connection &&
    core.resyncGeneration === current.resync &&
    request.requiredCursor <= cut.seq &&
    request.unknownSinks.length === 0 &&
    core.unknownSinks.length === 0;
  if (!applies || !hasCurrentReadCutFacts({ ...question, completedCursor: committedCursor })) return undefined;
  if (committedCursor <= cut.seq) return cut.seq;
  return core.untrustedLive === true || core.admissionBarrierOrdinal !== undefined ? undefined : committedCursor;
}

/** The facts that events keep rewriting after a cut. */
function isLive({ domain, key }: SnapshotSelection, { owner, activeId }: ReadCutContext): boolean {
  if (domain === 'session') return activeId !== null && key === workSessionKey(owner, activeId);
  if (domain === 'sync') return ['dirty-all', 'receipts', 'unopened', 'live-aux'].includes(key);
  return (domain === 'workspace' && key === 'display') || (domain === 'sessions' && key === 'list');
}

function succeed(context: ReadCutContext, receipt: SnapshotReceipt, prior: ReadCutPublication | null): ReadCutPublication {
  const { entries } = receipt.manifest;
  const isEarlier = prior !== null && prior.receipt.version <= receipt.version;
  const kept = isEarlier ? Object.entries(prior.successors).filter(([id, reference]) => sameReference(reference, entries[id])) : [];
  const renewed = receipt.changes.flatMap((change) => {
    const id = entryIdOf(change);
    const reference = entries[id];
    return change.remove !== true && reference !== undefined && isLive(change, context) ? [[id, reference] as const] : [];
  });
  return { context, receipt, successors: Object.fromEntries([...kept, ...renewed]) };
}

function factsMatch({ cut, ownerKey, now, completedCursor, valid }: ReadCutQuestion, publication: ReadCutPublication): boolean {
  const { manifest, version, changes } = cut.receipt;
  const latest = publication.receipt;
  return (
    latest.version >= version &&
    manifest.ownerKey === ownerKey &&
    latest.manifest.ownerKey === ownerKey &&
    Number.isFinite(now) &&
    Number.isFinite(cut.expiresAt) &&
    cut.expiresAt > now &&
    isWhole(completedCursor) &&
    isWhole(cut.seq) &&
    valid(cut.receipt, ownerKey, []) &&
    valid(latest, ownerKey, changes) &&
    changes.every((change) => {
      const id = entryIdOf(change);
      const found = latest.manifest.entries[id];
      if (change.remove === true) return found === undefined;
      const own = manifest.entries[id];
      if (own === undefined || found === undefined) return false;
      return sameReference(found, own) || sameReference(found, publication.successors[id]);
    })
  );
}
