// From a road to the computer to an app that is in step with it: which protocol it speaks, the line from the last event on, and
// beside it everything that was missed.
import { abortError } from '../../../../../lib/coded-error';
import { DEFAULT_REQUEST_TIMEOUT_MS, type RequestBudget } from '../../../../../lib/request-budget';
import { requireCommitted } from '../../../../../lib/transition';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core, Reading } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import type { ReachComputer } from './reach-computer';

export function createStart(
  { clock, domains, eventScope, submit, deps }: Core,
  ask: Ask<'bootstrap' | 'ledger' | 'stream' | 'sync', 'conversations'>,
  reach: ReachComputer,
) {
  const { mobileSync, sessions, ui } = domains;
  /** Something was missed since the last line. It stays true when the start that has found it out fails. */
  let hasMissed = false;
  /** The last line was silent for long: it led nowhere, or everything is slow here. So the next one gets more time. */
  let isSlow = false;

  const adoptProtocol = async (isModern: boolean, { isCurrent }: Reading) => {
    if (isModern === mobileSync.isModern()) return;
    const result = await submit([mobileSync.setProfile(isModern, isCurrent), sessions.profileChanged(isModern, isCurrent)]);
    requireCommitted(result, 'stale_read_cancelled');
  };

  /** Events are applied from where the phone left off; after a restart of the computer's program, from the cut that is read next. */
  const placeLedger = async (job: Reading, { sync: { readCut } }: MobileBootstrap) => {
    const known = mobileSync.cursor();
    if (known?.boot === readCut.boot) return;
    const scope = eventScope();
    const saved = known === null ? job.take(await ask.sync.saved()).cursor : undefined;
    const isSame = saved?.boot === readCut.boot && saved.scope === scope;
    ask.ledger.begin(isSame ? saved : { boot: readCut.boot, scope, seq: readCut.seq });
  };

  const tellReady = async (job: Reading) => {
    await submit([mobileSync.publishStatus('ready', job.isCurrent), ui.takeBack('sync', job.isCurrent)]);
    deps.diagnostics.telemetry.markLinkSeg('facts_ready');
  };

  /** Recovery hears of a line that ends, and starts anew: then this start fails as cancelled. */
  const openLine = async (budget: RequestBudget) => {
    if (ask.stream.isHealthy()) return;
    const opening = budget.child([], isSlow ? Infinity : DEFAULT_REQUEST_TIMEOUT_MS);
    const begunAt = clock.monotonic();
    try {
      await ask.stream.open(opening);
    } catch {
      throw abortError('line_ended');
    } finally {
      isSlow = clock.monotonic() - begunAt >= DEFAULT_REQUEST_TIMEOUT_MS;
      opening.dispose();
    }
  };

  /** While the line opens, everything is read as of one cut. Of what both tell, the ledger takes only what is newer. */
  const catchUp = async (job: Reading, bootstrap: MobileBootstrap, budget: RequestBudget) => {
    await placeLedger(job, bootstrap);
    const isOpen = ask.stream.isHealthy();
    const place = () => mobileSync.cursor()?.consumer.status() ?? { advertisedHead: 0, committedCursor: 0 };
    const { committedCursor: from } = place();
    const line = openLine(budget);
    const [read] = await Promise.allSettled([reach(job, { force: false, budget }), line]);
    job.take(undefined);
    // The computer's program may have been restarted since the bootstrap, as the line has told.
    const isLeft = mobileSync.cursor()?.boot !== bootstrap.sync.readCut.boot;
    if (read.status === 'rejected' && !isLeft) throw read.reason;
    // Nobody can ask for what came after event 0: such a line begins with the present.
    if (isLeft || (!isOpen && from === 0 && place().advertisedHead > 0)) await reach(job, { budget });
    await tellReady(job);
    await line;
  };

  /**
   * An older computer's reads do not say how new they are, so the line has to bring what was missed. Where it cannot, all is read once
   * the line has told how far the computer's events have come.
   */
  const catchUpOlder = async (job: Reading, budget: RequestBudget) => {
    const events = mobileSync.cursor()?.consumer.status();
    hasMissed ||= events === undefined || events.committedCursor === 0 || events.degraded;
    job.take(await openLine(budget));
    // What was read before may have been changed on its way, and no event tells of that.
    if (!hasMissed) ask.later.conversations.refreshConversations({ isQuiet: true });
    else await reach(job, { budget });
    hasMissed = false;
    await tellReady(job);
  };

  return async (job: Reading, given: MobileBootstrap | null | undefined, budget: RequestBudget): Promise<void> => {
    const isGiven = given === null || (given !== undefined && ask.bootstrap.publishBootstrapDisplay(given));
    // The last bootstrap will do while it holds: the line brings all events since. A computer without any may have a newer program by now.
    const bootstrap = isGiven ? given : job.take(await ask.bootstrap.freshMobileBootstrap({ force: !mobileSync.isModern(), budget }));
    // The line of such a computer only says that something has happened. What that was must be there to be read.
    const isModern = bootstrap?.capabilities.thinEvents === true && bootstrap.capabilities.conditionalReads;
    await adoptProtocol(isModern, job);
    await submit([mobileSync.publishStatus('syncing', job.isCurrent)]);
    await (isModern ? catchUp(job, bootstrap, budget) : catchUpOlder(job, budget));
  };
}
