// Everything that the screen shows of a session, made from its projection. What did not change is the very object of the last time.
import type { ReadModelData } from '../../../core/state';
import type { SessionExtras, UsageLine } from '../rows/chat-row';
import { projectChatRows } from '../rows/project-chat-rows';
import { EMPTY_ROW_CACHE, type RowCache } from '../rows/row-cache';
import { deriveSessionExtras } from './session-extras';
import type { SessionProjection } from '../projection/session-projection';
import { deriveTailStatus, deriveUsageLine } from '../rows/tail-status';

/** Kept with the session for its next drawing. */
export interface SessionDrawing {
  readonly projection: SessionProjection;
  readonly rows: RowCache;
  readonly usageLine: UsageLine | null;
  readonly extras: SessionExtras;
}

type Shown = Pick<ReadModelData, 'activeSessionRows' | 'activeTailStatus' | 'activeUsageLine' | 'activeSessionExtras'>;

export function drawSession(
  projection: SessionProjection,
  last: SessionDrawing | undefined,
  now: number,
): { readonly shown: Shown; readonly drawing: SessionDrawing } {
  const { rows, cache } = projectChatRows(projection, last?.rows ?? EMPTY_ROW_CACHE);
  const usageLine = last !== undefined && last.projection.stats === projection.stats ? last.usageLine : deriveUsageLine(projection);
  const extras = deriveSessionExtras(projection, last);
  return {
    shown: {
      activeSessionRows: rows,
      activeTailStatus: deriveTailStatus(projection, now),
      activeUsageLine: usageLine,
      activeSessionExtras: extras,
    },
    drawing: { projection, rows: cache, usageLine, extras },
  };
}
