// A few facts about the screen that help to explain, afterwards, why it stood still. Noting them costs next to nothing.
import type { Clock } from '../../../../lib/clock';
import type { LogTransportEvent } from './transport-log';

/** From this size on a payload is worth a line in the history of the link. */
const GIANT_BYTES = 524_288;

interface UiForensicsDeps {
  readonly clock: Pick<Clock, 'wall'>;
  readonly log: LogTransportEvent;
}

export function createUiForensics({ clock, log }: UiForensicsDeps) {
  const reportedPayloads = new Set<string>();
  const openModals = new Set<string>();
  let route = '';
  let lastTouchAt = 0;
  let keyboardVisible = false;
  let renders = 0;
  let lastRenderSample = -1;

  return {
    /** Logs a giant payload, once for each origin, subject and size in KiB. */
    reportGiantPayload(origin: string, subject: string, bytes: number): void {
      if (bytes < GIANT_BYTES) return;
      const size = Math.round(bytes / 1024);
      const key = `${origin}|${subject}|${size}`;
      if (reportedPayloads.has(key)) return;
      reportedPayloads.add(key);
      log('probe', `大载荷 ${origin} ${subject} ${size}KB`);
    },
    /** May be told the same again, with every render. */
    registerModal(name: string, open: boolean): void {
      if (open) openModals.add(name);
      else openModals.delete(name);
    },
    setCurrentRoute(path: string): void {
      route = path;
    },
    markTouch(): void {
      lastTouchAt = clock.wall();
    },
    setKeyboardVisible(visible: boolean): void {
      keyboardVisible = visible;
    },
    noteRootRender(): void {
      renders++;
    },
    /** How often the root was drawn since the last call. */
    drainRenderCount(): number {
      const count = renders;
      renders = 0;
      return count;
    },
    noteRenderSample(count: number): void {
      lastRenderSample = count;
    },
    /** -1 before the first. */
    getLastRenderSample: () => lastRenderSample,
    uiForensicsSnapshot: () => ({
      route: route || '(未知)',
      openModals: [...openModals],
      keyboardVisible,
      lastTouchAt,
      lastTouchAgoMs: lastTouchAt === 0 ? null : clock.wall() - lastTouchAt,
    }),
  };
}
