import { listOf, parseJson, textOr, type Optional } from '../../../../../../lib/json';
import { miss } from './mobile-sync-cache-miss';

/** Which stretch of a session's messages is meant; at most one of `cursor` and `anchor`. */
export type WindowRequest = Optional<{ limit: number; cursor: string; anchor: string }>;

export const DEFAULT_WINDOW_LIMIT = 50;

/** The name of a window wherever it is kept. */
export function cacheWindowKey(sessionId: string, { limit = DEFAULT_WINDOW_LIMIT, cursor, anchor }: WindowRequest = {}): string {
  const isSound = sessionId !== '' && Number.isSafeInteger(limit) && limit >= 1 && limit <= 200;
  if (!isSound || (cursor !== undefined && anchor !== undefined)) return miss('geometry');
  return JSON.stringify(['orvo.mobile.window.v1', sessionId, limit, cursor ?? null, anchor ?? null]);
}

export const sessionOfWindow = (windowKey: string): string => textOr(listOf(parseJson(windowKey))[1], '');
