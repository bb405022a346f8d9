// Looks after the open line: one that says nothing any more is given up, and a session that stands still is looked at.
import { fieldsOf } from '../../../../lib/json';
import { RecoveryReason } from '../core/recovery-reason';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { PowerSaveLevel } from '../storage/preferences';

const LOOK_MS: Readonly<Record<PowerSaveLevel, number>> = { performance: 15_000, balanced: 15_000, saver: 30_000 };
/** The computer gives a sign of life every 15 seconds. */
const DEAD_MS: Readonly<Record<PowerSaveLevel, number>> = { performance: 45_000, balanced: 45_000, saver: 90_000 };
const STALLED_MS = 30_000;
const LAST_ALIVE_MS = 60_000;

export function createLineWatch(
  { canRecover, clock, deps, domains, log, read }: Core,
  ask: Ask<'link' | 'computer' | 'ledger', 'recovery' | 'conversations'>,
) {
  let savedAliveAt = -Infinity;

  /** What the computer said last may have been lost. */
  const lookAtSession = async () => {
    const { activeSessionId: id, activeTailStatus, connectionState } = read();
    const projection = id === null ? undefined : domains.sessions.readProjection(id);
    if (id === null || projection === undefined) return;
    const { busy, canonicalView: view } = projection;
    const isStalled = busy && clock.monotonic() - ask.ledger.lastBusinessFrameAt() > STALLED_MS;
    if (isStalled) {
      log('stream', '忙碌静默：巡检拍补拉');
      ask.later.conversations.readAgain(id);
    }
    if (view !== undefined || !busy || activeTailStatus?.active !== true || connectionState !== 'connected') return;
    const status = fieldsOf(await ask.computer.read((calls) => calls.listSessionStatuses()))[id];
    if (status !== undefined && fieldsOf(status)['type'] !== 'busy') ask.ledger.reconcileIdle(id);
  };

  /** `spokeAt` answers when the line has last said anything. Ends with the result, and with the link. */
  return (spokeAt: () => number): (() => void) => {
    let cancel = () => undefined as void;
    const look = () => {
      const { powerSaveLevel } = read();
      const now = clock.monotonic();
      if (now - savedAliveAt > LAST_ALIVE_MS) {
        savedAliveAt = now;
        void deps.storage.saveLastAlive(clock.wall()).catch(() => undefined);
      }
      deps.diagnostics.forensics.noteRenderSample(deps.diagnostics.forensics.drainRenderCount());
      // Nobody would hear of it while another app is in front.
      if (now - spokeAt() > DEAD_MS[powerSaveLevel] && canRecover()) {
        ask.later.recovery.request(RecoveryReason.Watchdog);
        return;
      }
      ask.later.conversations.readIfOwed();
      void lookAtSession().catch(() => undefined);
      lookAgain();
    };
    const lookAgain = () => {
      cancel = ask.link.scheduleOwned(look, LOOK_MS[read().powerSaveLevel]);
    };
    lookAgain();
    return () => {
      cancel();
    };
  };
}
