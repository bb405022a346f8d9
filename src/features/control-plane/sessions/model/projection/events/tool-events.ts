// Tool calls from their start to their end. A question tool never starts again once it has ended, whatever arrives late.
import { setEntry } from '../../../../../../../lib/growing-map';
import { fieldsOf, isName, isRecord, numberOr, present, textOr } from '../../../../../../../lib/json';
import { withMember } from '../../../../../../../lib/set-members';
import { readFileChanges, readToolRecord } from '../read-records';
import { registeredImages } from '../registered-image';
import { callOwner, clearRetryState, isLive, questionReceiptKey, type SessionProjection } from '../session-projection';
import type { Message, ToolRecord } from '../session-records';
import { normalizeTodoSnapshot } from '../todo-snapshot';
import { upsertMessage } from '../upsert-message';
import type { EventHandlers, SessionEvent } from './session-event';

/** Whether the call is another session's question. */
function isForeignQuestion(projection: SessionProjection, call: ToolRecord | undefined, sessionId: string | undefined): boolean {
  const owner = callOwner(projection, call);
  return call?.tool === 'ask' && owner !== undefined && sessionId !== undefined && owner !== sessionId;
}

function refusesStart(projection: SessionProjection, toolCallId: string, sessionId: string | undefined): boolean {
  const known = projection.tools.get(toolCallId);
  if (isForeignQuestion(projection, known, sessionId) || projection.toolTerminalKeys.has(questionReceiptKey(sessionId, toolCallId)))
    return true;
  const mayGoOn = known?.historyResultMissing === true && sessionId !== undefined && callOwner(projection, known) === sessionId;
  return known?.tool === 'ask' && known.status !== 'running' && !mayGoOn;
}

/** An older engine names the calls of a message only here. */
function withToolPart(projection: SessionProjection, call: ToolRecord, { sessionId, ts }: SessionEvent): SessionProjection {
  const { toolCallId, messageId } = call;
  if (messageId === undefined) return projection;
  const part = { kind: 'tool', id: `p_${toolCallId}`, toolCallId };
  const message = projection.messages.get(messageId);
  if (message !== undefined) {
    const isNamed = message.parts.some(({ kind, toolCallId: id }) => kind === 'tool' && id === toolCallId);
    return isNamed ? projection : upsertMessage(projection, { ...message, parts: [...message.parts, part] });
  }
  const started: Message = { id: messageId, sessionId: sessionId ?? '', role: 'assistant', parts: [part], createdAt: call.startedAt || ts };
  return { ...upsertMessage(projection, started), streaming: withMember(projection.streaming, messageId) };
}

function endedCall(call: ToolRecord, { status, error, durationMs, result, todoSnapshot, images, fenn }: SessionEvent['data']): ToolRecord {
  const { historyResultMissing: _, ...known } = call;
  const snapshot = normalizeTodoSnapshot(todoSnapshot);
  const fileChanges = readFileChanges(fieldsOf(fenn)['fileChanges']);
  return {
    ...known,
    status: status === 'error' ? 'error' : 'success',
    ...present({
      error: textOr(error, undefined),
      durationMs: numberOr(durationMs, undefined),
      result,
      todoSnapshot: snapshot ?? undefined,
      images: Array.isArray(images) ? registeredImages(images) : undefined,
      fileChanges: fileChanges.length > 0 ? fileChanges : undefined,
    }),
  };
}

export const toolEvents: EventHandlers = {
  'tool.start': (projection, event) => {
    const call = readToolRecord(event.data);
    if (call === undefined || (call.tool === 'ask' && refusesStart(projection, call.toolCallId, event.sessionId))) return projection;
    const started: SessionProjection = {
      ...clearRetryState(projection),
      tools: setEntry(projection.tools, call.toolCallId, call),
      turnStartedAt: projection.turnStartedAt ?? event.ts,
    };
    return isLive(projection) ? started : withToolPart(started, call, event);
  },

  'tool.update': (projection, { data: { toolCallId, partial } }) => {
    const call = isName(toolCallId) ? projection.tools.get(toolCallId) : undefined;
    if (call === undefined || !isRecord(partial)) return projection;
    const { title, args } = partial;
    const changes = present({
      title: textOr(title, undefined),
      args: isRecord(args) ? { ...call.args, ...args } : undefined,
    });
    if (Object.keys(changes).length === 0) return projection;
    return { ...projection, tools: setEntry(projection.tools, call.toolCallId, { ...call, ...changes }) };
  },

  'tool.end': (projection, { sessionId, data }) => {
    const { toolCallId, status } = data;
    if (!isName(toolCallId)) return projection;
    const call = projection.tools.get(toolCallId);
    if (isForeignQuestion(projection, call, sessionId)) return projection;
    const isTerminal = status === 'error' || status === 'success';
    const { toolTerminalKeys: keys } = projection;
    const toolTerminalKeys = isTerminal ? withMember(keys, questionReceiptKey(sessionId, toolCallId)) : keys;
    if (call === undefined) return toolTerminalKeys === keys ? projection : { ...projection, toolTerminalKeys };
    return { ...projection, toolTerminalKeys, tools: setEntry(projection.tools, toolCallId, endedCall(call, data)) };
  },
};
