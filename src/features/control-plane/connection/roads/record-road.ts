// What is written down when another road is taken: counters, the history that the diagnostics page shows, and the trace.
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import type { Road } from '../model/judge-road';
import type { Attempt } from './attempt';

function nameOf(road: Exclude<Road, { kind: 'tunnel' }>): string {
  if (road.kind === 'lan') return 'WiFi局域网';
  return road.transport.isRelayed ? 'TURN中继' : 'WebRTC';
}

export const createRoadRecords =
  ({ clock, log, deps }: Pick<Core, 'clock' | 'log' | 'deps'>, ask: Ask<never, 'transportDiagnostics'>) =>
  /** `startedAt`: when the attempt began, on the monotonic clock. `isNew`: not the channel that was in use already. */
  (road: Road, { id }: Pick<Attempt, 'id'>, startedAt: number, isNew: boolean): void => {
    const { bump } = ask.later.transportDiagnostics;
    if (road.kind === 'tunnel') {
      bump('tunnelTry');
      bump('tunnelOk');
      // In the traces a phone that only has the tunnel counts as one that has not found its way.
      deps.diagnostics.traces.failRecoveryTrace('direct_unavailable');
      return;
    }
    if (isNew) bump(road.kind === 'lan' ? 'lanOk' : 'rtcOk');
    log('mode', `恢复 #${id} ${nameOf(road)} RPC=${Math.round(clock.monotonic() - startedAt)}ms`, true);
  };
