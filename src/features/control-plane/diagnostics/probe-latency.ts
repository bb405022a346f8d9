// Measures how long the computer takes to answer over the road in use: five questions, one after the other.
import type { LatencyProbe } from '../core/state';
import type { Core, Reading } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { rttsText } from './model/format-transport-diagnostics';

const ROUND_TRIPS = 5;

export function createLatencyProbe({ clock, domains, log, read, reading, submit }: Core, ask: Ask<'computer'>) {
  /** The one under way. Another connection may begin its own. */
  let running: Reading | undefined;

  return async (): Promise<void> => {
    const job = reading();
    if (running?.isCurrent() === true) return;
    running = job;
    const rtts: number[] = [];
    const publish = (probing: boolean, isCurrent = job.isCurrent) => {
      const samples = [...rtts];
      const probe = (via: LatencyProbe['via']) => ({ probing, at: clock.wall(), via, rtts: samples });
      return submit([domains.diagnostics.update((_, { transportMode }) => ({ latencyProbe: probe(transportMode) }), isCurrent)]);
    };
    try {
      if (read().connectionState !== 'connected') return;
      await publish(true);
      while (rtts.length < ROUND_TRIPS) {
        const start = clock.monotonic();
        const answered = await ask.computer
          .read((calls) => calls.listSessionStatuses())
          .then(
            () => true,
            () => false,
          );
        if (!job.isCurrent()) return;
        rtts.push(answered ? Math.round(clock.monotonic() - start) : -1);
        await publish(true);
      }
      const good = rtts.filter((ms) => ms >= 0);
      const average = Math.round(good.reduce((sum, ms) => sum + ms, 0) / good.length);
      const isWell = good.length === ROUND_TRIPS ? true : good.length === 0 ? false : null;
      log('probe', `RTT ×5 via ${read().transportMode}: ${rttsText(rtts)}${good.length > 0 ? ` · avg ${average}ms` : ''}`, isWell);
    } finally {
      // Also when it was cut off: the next one can then be asked for.
      if (running === job) {
        running = undefined;
        await publish(false, () => running === undefined);
      }
    }
  };
}
