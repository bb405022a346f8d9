// What a phone makes of a session: its projection, and from that everything that the conversation shows.
import type { Clock } from '../../../lib/clock';
import { applyEnvelope, type EngineEvent } from '../../../src/features/control-plane/sessions/model/projection/apply-envelope';
import { applyHistoryPage } from '../../../src/features/control-plane/sessions/model/projection/history-page';
import { applyQueueSnapshot } from '../../../src/features/control-plane/sessions/model/projection/queue-snapshot';
import {
  createLiveProjection,
  type SessionProjection,
} from '../../../src/features/control-plane/sessions/model/projection/session-projection';
import type { ChatRow } from '../../../src/features/control-plane/sessions/model/rows/chat-row';
import { projectChatRows } from '../../../src/features/control-plane/sessions/model/rows/project-chat-rows';
import { EMPTY_ROW_CACHE, type RowCache } from '../../../src/features/control-plane/sessions/model/rows/row-cache';
import { deriveTailStatus, deriveUsageLine } from '../../../src/features/control-plane/sessions/model/rows/tail-status';
import { deriveSessionExtras } from '../../../src/features/control-plane/sessions/model/state/session-extras';
import type { Reading } from './lone-session';

/**
 * Holds one projection and replaces it at each step; rows, status and usage are derived from it
 * when asked for. Several methods call each other through `this`, so call them on the phone and
 * don't take them out of it.
 */
export function createPhone(clock: Pick<Clock, 'wall'>) {
  let projection = createLiveProjection();
  let cache: RowCache = EMPTY_ROW_CACHE;
  return {
    get projection() {
      return projection;
    },
    /** False when nothing came of it. */
    change(step: (projection: SessionProjection) => SessionProjection): boolean {
      // Whether something came of a step is told by identity, so a step that changes nothing must
      // answer the same object.
      const before = projection;
      projection = step(projection);
      return projection !== before;
    },
    hear(event: EngineEvent): boolean {
      return this.change((known) => applyEnvelope(known, event, clock.wall()));
    },
    read({ page, queue }: Reading): boolean {
      // The history goes in first and the queue is laid over its result. A phone that has loaded
      // no page yet counts as having one, while one with 3 keeps its 3 when it reads again.
      return this.change((known) =>
        applyQueueSnapshot(applyHistoryPage(known, page, clock.wall(), Math.max(1, known.loadedHistoryPages)), queue),
      );
    },
    rows(): readonly ChatRow[] {
      // Passing in the last cache lets unchanged rows stay the same objects, by which the player
      // tells what changed.
      ({ cache } = projectChatRows(projection, cache));
      return cache.rows;
    },
    /** Makes everything that the screen shows. */
    look() {
      return [this.rows(), this.tailStatus(), this.usageLine(), deriveSessionExtras(projection)];
    },
    // Takes the time of the call, so the status can change without any event.
    tailStatus: () => deriveTailStatus(projection, clock.wall()),
    usageLine: () => deriveUsageLine(projection),
  };
}
export type Phone = ReturnType<typeof createPhone>;
