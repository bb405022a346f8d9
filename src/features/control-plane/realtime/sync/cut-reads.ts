// Reads of the computer as of one cut. What the replies leave out, because it has not changed, is filled in from the phone's copy.
import { codedError } from '../../../../../lib/coded-error';
import type { RequestBudget } from '../../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { MobileResource } from '../../../../../shared/agent-contract/mobile-sync/envelope';
import type { Computer, ReadingCalls } from '../../clients/computer';
import type { Reading } from '../../runtime/core';
import { materializeAuxReply, sameOwner, type GlobalAuxRecord, type Materialized } from '../model/sync-cache/materialize-aux-reply';
import { MobileSyncCacheMiss } from '../model/sync-cache/mobile-sync-cache-miss';

/** What every read names: the cut, and the version of the facts of the whole computer that the phone holds. */
interface CutQuery {
  readonly cutId: string;
  readonly knownGlobalAuxVersion?: string;
}

type Question<Reply> = (calls: ReadingCalls, query: CutQuery) => Promise<Reply>;

export interface CutReads {
  readonly bootstrap: MobileBootstrap;
  readonly job: Reading;
  /** Whether what sessions do and ask is the same as at the last cut, as far as it is not told with every reply. */
  readonly isAuxKnown: boolean;
  /** Sessions that the computer calls deleted, as far as it was read. */
  readonly gone: Set<string>;
  /** What sessions do and ask at this cut, once the list is there; undefined when it is told with every reply. */
  facts(): GlobalAuxRecord['data'] | undefined;
  readMaterializedSyncReply<Reply extends MobileResource<string>>(question: Question<Reply>, fresh?: boolean): Promise<Materialized<Reply>>;
}

interface CutReadsDeps {
  readonly bootstrap: MobileBootstrap;
  readonly job: Reading;
  readonly computer: Computer;
  readonly budget: RequestBudget | undefined;
  readonly isAuxKnown: boolean;
  /** The facts of the whole computer, as the phone holds them. */
  readonly aux: { get(): GlobalAuxRecord | undefined; set(record: GlobalAuxRecord): void };
}

export function createCutReads({ bootstrap, job, computer, budget, isAuxKnown, aux }: CutReadsDeps): CutReads {
  const { owner, contentHead } = bootstrap;
  const { readCut, tracked } = bootstrap.sync;

  const requireCut = ({ owner: whose, cut, aux: facts }: MobileResource<string>) => {
    const isSameCut = cut.id === readCut.id && cut.boot === readCut.boot && cut.scope === readCut.scope && cut.seq === readCut.seq;
    if (!sameOwner(whose, owner) || !isSameCut) throw codedError('mobile_sync_cut_mismatch');
    if (facts.global?.contentVersion !== contentHead.globalAux) throw codedError('mobile_sync_global_version_mismatch');
  };

  const reads: CutReads = {
    bootstrap,
    job,
    isAuxKnown,
    gone: new Set(tracked.flatMap(({ sessionId, exists }) => (exists ? [] : sessionId))),
    facts: () => (contentHead.globalAux === undefined ? undefined : aux.get()?.data),
    async readMaterializedSyncReply(question, fresh = false) {
      const held = aux.get();
      const known = !fresh && held !== undefined && sameOwner(held.owner, owner) ? held.contentVersion : '';
      const query = { cutId: readCut.id, ...(contentHead.globalAux === undefined ? {} : { knownGlobalAuxVersion: known }) };
      const reply = job.take(await computer.read((calls) => question(calls, query), budget));
      requireCut(reply);
      try {
        const materialized = materializeAuxReply(held, reply);
        if (materialized.global !== null) aux.set(materialized.global);
        return { ...reply, aux: materialized.aux };
      } catch (error) {
        if (fresh || contentHead.globalAux === undefined || !(error instanceof MobileSyncCacheMiss)) throw error;
        return reads.readMaterializedSyncReply(question, true);
      }
    },
  };
  return reads;
}
