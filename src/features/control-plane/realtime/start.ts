// From a road to the computer to an app that is in step with it: which protocol it speaks, the line from the last event on, and
// beside it everything that was missed.
import { requireCommitted } from '../../../../lib/transition';
import type { RequestBudget } from '../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core, Reading } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { ReachComputer } from './reach-computer';

export function createStart(
  { domains, eventScope, submit, deps }: Core,
  ask: Ask<'bootstrap' | 'ledger' | 'stream' | 'sync'>,
  reach: ReachComputer,
) {
  const { mobileSync, sessions } = domains;

  const adoptProtocol = async (isModern: boolean, { isCurrent }: Reading) => {
    if (isModern === mobileSync.isModern()) return;
    const result = await submit([mobileSync.setProfile(isModern, isCurrent), sessions.profileChanged(isModern, isCurrent)]);
    requireCommitted(result, 'stale_read_cancelled');
  };

  /** Events are applied from where the phone has come; after a restart of the computer's program, from the cut that is read next. */
  const placeLedger = async (job: Reading, { sync: { readCut } }: MobileBootstrap) => {
    const known = mobileSync.cursor();
    if (known?.boot === readCut.boot) return;
    const scope = eventScope();
    const saved = known === null ? job.take(await ask.sync.saved()).cursor : undefined;
    const isSame = saved?.boot === readCut.boot && saved.scope === scope;
    ask.ledger.begin(isSame ? saved : { boot: readCut.boot, scope, seq: readCut.seq });
  };

  return async (job: Reading, given: MobileBootstrap | null | undefined, budget: RequestBudget): Promise<void> => {
    const isGiven = given === null || (given !== undefined && ask.bootstrap.take(given));
    // The last one will do while it holds: the line brings all events since.
    const bootstrap = isGiven ? given : job.take(await ask.bootstrap.read({ budget }));
    const isModern = bootstrap?.capabilities.thinEvents === true;
    await adoptProtocol(isModern, job);
    await submit([mobileSync.publishStatus('syncing', job.isCurrent)]);
    if (isModern) await placeLedger(job, bootstrap);

    const line = ask.stream.isHealthy() ? Promise.resolve() : ask.stream.open(budget);
    // What an older computer has told before a read is known once the line speaks.
    if (!isModern) job.take(await line);
    const [read] = await Promise.allSettled([reach(job, { force: false, budget }), line.catch(() => undefined)]);
    job.take(undefined);
    if (read.status === 'rejected') throw read.reason;
    await submit([mobileSync.publishStatus('ready', job.isCurrent)]);
    deps.diagnostics.telemetry.markLinkSeg('facts_ready');
    job.take(await line);
  };
}
