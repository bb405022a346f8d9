// What the session as a whole is doing: whether a turn runs, retries, compactions, its todo list and its statistics.
import { fieldsOf, isName, isText, numberOr, present, textOr } from '../../../../../../../lib/json';
import { compactionMarkId } from '../history-markers';
import { classifyError, errorLine, settleProvisionalCompactions } from '../marker';
import { nextMarkerId, pushMarker, upsertTurnErrorMarker } from '../push-marker';
import { readList, readStats } from '../read-records';
import {
  callOwner,
  clearRetryState,
  engineTurnOrigin,
  questionReceiptKey,
  resolveTurnStart,
  type SessionProjection,
} from '../session-projection';
import type { EventHandlers, SessionEvent } from './session-event';

function beginTurn(projection: SessionProjection, { data, ts }: SessionEvent): SessionProjection {
  const { busy, tailTurnOrigin, turnStartedAt } = projection;
  const origin = engineTurnOrigin(data['turnStartedAt']) ?? (busy ? tailTurnOrigin : null) ?? null;
  const isNew = !busy || (origin !== null && !!tailTurnOrigin && origin !== tailTurnOrigin);
  return {
    ...projection,
    busy: true,
    tailTurnOrigin: origin,
    turnStartedAt: resolveTurnStart(true, data['turnStartedAt'], busy ? turnStartedAt : null, ts),
    ...(isNew ? { activityIntent: null, lastUsage: null } : undefined),
  };
}

/** Of a call that still ran when the turn was over. */
export const NEVER_ENDED = '会话终止时工具未到终态';

/** Tools that still run when the turn is over will never report their end. */
function endTurn(projection: SessionProjection, sessionId: string | undefined): SessionProjection {
  const tools = new Map(projection.tools);
  const toolTerminalKeys = new Set(projection.toolTerminalKeys);
  for (const [id, { historyResultMissing: _, ...call }] of projection.tools) {
    if (call.status !== 'running') continue;
    tools.set(id, { ...call, status: 'error', error: NEVER_ENDED });
    toolTerminalKeys.add(questionReceiptKey(callOwner(projection, call) ?? sessionId, id));
  }
  return {
    ...projection,
    busy: false,
    turnStartedAt: null,
    tailTurnOrigin: null,
    lastUsage: null,
    activityIntent: null,
    retry: null,
    compacting: false,
    tools,
    toolTerminalKeys,
  };
}

export const turnEvents: EventHandlers = {
  'session.status': (projection, event) =>
    event.data['status'] === 'busy' ? beginTurn(projection, event) : endTurn(projection, event.sessionId),

  'session.activity': (projection, { data: { intent }, at }) => {
    const activityIntent = isText(intent) ? intent.trim() : '';
    const isOfEarlierTurn = !!projection.tailTurnOrigin && at < projection.tailTurnOrigin;
    return activityIntent === '' || isOfEarlierTurn || activityIntent === projection.activityIntent
      ? projection
      : { ...projection, activityIntent };
  },

  'session.error': (projection, { data: { messageId, providerId, fennErrorType, message }, at }) =>
    upsertTurnErrorMarker(
      { ...projection, busy: false },
      {
        id: isText(messageId) ? `err_message_${messageId}` : nextMarkerId(projection, 'err'),
        ts: at,
        kind: 'error',
        cls: classifyError(fennErrorType),
        text: errorLine(message),
        ...present({
          providerId: textOr(providerId, undefined),
          fennErrorType: textOr(fennErrorType, undefined),
          messageId: textOr(messageId, undefined),
        }),
      },
    ),

  'compaction.start': (projection) => (projection.compacting ? projection : { ...projection, compacting: true }),

  'compaction.end': (projection, { data, at }) => {
    const { compactionId, tokensBefore, tokensAfter } = fieldsOf(data['fenn']);
    const isConfirmed = isName(compactionId);
    const pushed = pushMarker(
      { ...projection, compacting: false },
      {
        id: isConfirmed ? compactionMarkId(compactionId) : nextMarkerId(projection, 'cp'),
        ts: at,
        kind: 'compact',
        fromTokens: numberOr(tokensBefore, 0),
        toTokens: numberOr(tokensAfter, 0),
        ...(isConfirmed ? { compactionId } : undefined),
      },
    );
    const markers = settleProvisionalCompactions(pushed.markers);
    if (markers === pushed.markers) return pushed;
    return { ...pushed, markers, timeline: pushed.timeline.filter(({ type, id }) => type !== 'marker' || markers.has(id)) };
  },

  'retry.start': (projection, { data: { attempt, delayMs } }) => ({
    ...projection,
    retry: { attempt: numberOr(attempt, 1), delayMs: numberOr(delayMs, 0) },
  }),

  'retry.end': clearRetryState,

  'todo.updated': (projection, { data }) => ({
    ...projection,
    todos: readList(data['todos'], (entry) => {
      const { title, content, status } = fieldsOf(entry);
      return { content: textOr(title, textOr(content, '')), status: textOr(status, 'pending') };
    }),
  }),

  'stats.updated': (projection, { data }) => {
    const stats = readStats(data);
    return stats === undefined ? projection : { ...projection, stats };
  },
};
