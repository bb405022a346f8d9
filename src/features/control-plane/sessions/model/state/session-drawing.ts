// Everything that the screen shows of a session, made from its projection. What did not change is the very object of the last time.
import type { ReadModelData } from '../../../core/state';
import type { SessionProjection } from '../projection/session-projection';
import { messageText } from '../projection/session-text';
import { grownMessages } from '../projection/text-growth';
import type { SessionExtras, UsageLine } from '../rows/chat-row';
import { projectChatRows } from '../rows/project-chat-rows';
import { EMPTY_ROW_CACHE, type RowCache } from '../rows/row-cache';
import { deriveTailStatus, deriveUsageLine } from '../rows/tail-status';
import { deriveSessionExtras } from './session-extras';

/** Kept with the session for its next drawing. */
export interface SessionDrawing {
  readonly projection: SessionProjection;
  readonly rows: RowCache;
  readonly usageLine: UsageLine | null;
  readonly extras: SessionExtras;
}

/** How many characters fill a phone's screen. */
const SCREEN = 2500;

/**
 * The session as if it began with the last few messages: as many as are in sight. With an unsent prompt it stays whole: without its
 * place among the messages the prompt would show below them.
 */
function newestOf(projection: SessionProjection): SessionProjection {
  const { timeline, messages, optimistic } = projection;
  let from = optimistic.length > 0 ? 0 : timeline.length;
  for (let length = 0; length < SCREEN && from > 0;) {
    const message = messages.get(timeline[--from]?.id ?? '');
    // What is written for the model only does not show.
    if (message !== undefined && message.developer !== true) length += (message.displayText ?? messageText(message)).length;
  }
  return from === 0 ? projection : { ...projection, timeline: timeline.slice(from) };
}

type Shown = Pick<ReadModelData, 'activeSessionRows' | 'activeTailStatus' | 'activeUsageLine' | 'activeSessionExtras'>;

/** `isFirstLook`: with the newest rows only. The others come with the next drawing. */
export function drawSession(
  projection: SessionProjection,
  last: SessionDrawing | undefined,
  now: number,
  isFirstLook = false,
): { readonly shown: Shown; readonly drawing: SessionDrawing } {
  const drawn = isFirstLook ? newestOf(projection) : projection;
  const grown = last && grownMessages(last.projection, drawn);
  const { rows, cache } = projectChatRows(drawn, last?.rows ?? EMPTY_ROW_CACHE, grown);
  const usageLine = last !== undefined && last.projection.stats === projection.stats ? last.usageLine : deriveUsageLine(projection);
  // While text streams in, the toolbar is left alone.
  const extras = last !== undefined && grown !== undefined ? last.extras : deriveSessionExtras(projection, last);
  return {
    shown: {
      activeSessionRows: rows,
      activeTailStatus: deriveTailStatus(projection, now),
      activeUsageLine: usageLine,
      activeSessionExtras: extras,
    },
    drawing: { projection: drawn, rows: cache, usageLine, extras },
  };
}
