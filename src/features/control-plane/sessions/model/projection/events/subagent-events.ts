// Subagents that the session has started.
import { removeEntry, setEntry } from '../../../../../../../lib/growing-map';
import { fieldsOf, isNumber, isText, nameOr, numberOr, present, textOr } from '../../../../../../../lib/json';
import { sameFact } from '../../../../../../../lib/same-fact';
import { tokensPerMinute } from '../output-speed';
import { readList, readMessage, readSubagent } from '../read-records';
import { isLive, type SessionProjection } from '../session-projection';
import type { Message, SubagentRecord } from '../session-records';
import { truncateOneLine } from '../session-text';
import type { EventHandlers, SessionEvent } from './session-event';

const LAST_TEXT = 120;

const nameOf = (value: unknown) => nameOr(value, undefined);
const positiveOf = (value: unknown) => (isNumber(value) && value > 0 ? value : undefined);

/** Changes a known subagent only. */
function change(projection: SessionProjection, id: unknown, next: (record: SubagentRecord) => SubagentRecord): SessionProjection {
  const record = isText(id) ? projection.subagents.get(id) : undefined;
  if (record === undefined) return projection;
  const changed = next(record);
  return sameFact(changed, record) ? projection : { ...projection, subagents: setEntry(projection.subagents, record.subagentId, changed) };
}

function progressOf(record: SubagentRecord, data: SessionEvent['data']): SubagentRecord {
  const { currentTool: _, currentToolDetail: __, ...lasting } = record;
  return {
    ...lasting,
    ...present({
      lastText: textOr(data['lastText'], undefined),
      recentTools: Array.isArray(data['recentTools']) ? (data['recentTools'] as readonly unknown[]) : undefined,
      currentTool: textOr(data['currentTool'], undefined),
      currentToolDetail: textOr(data['currentToolDetail'], undefined),
      identity: nameOf(data['identity']),
      nickname: nameOf(data['nickname']),
      task: nameOf(data['task']),
      resolvedModel: nameOf(data['resolvedModel']),
      toolCount: numberOr(data['toolCount'], undefined),
      tokens: numberOr(data['tokens'], undefined),
      cost: numberOr(data['cost'], undefined),
      durationMs: positiveOf(data['durationMs']),
      contextTokens: positiveOf(data['contextTokens']),
    }),
  };
}

/** Measures how fast a subagent writes: from the first sign of a message to its end. */
function measure(projection: SessionProjection, subagentId: string, message: Message, ts: number): SessionProjection {
  const { id, previousMessageId, usage, finishReason } = message;
  let { outputStartedAt } = projection;
  const own = `sa_${subagentId}_`;
  if (previousMessageId !== undefined && previousMessageId !== id && previousMessageId.startsWith(own) && id.startsWith(own)) {
    const startedAt = outputStartedAt.get(previousMessageId);
    outputStartedAt = removeEntry(outputStartedAt, previousMessageId);
    if (startedAt !== undefined) outputStartedAt = setEntry(outputStartedAt, id, startedAt);
  }
  if (finishReason === undefined && !(usage !== undefined && usage.outputTokens > 0))
    return { ...projection, outputStartedAt: outputStartedAt.has(id) ? outputStartedAt : setEntry(outputStartedAt, id, ts) };
  const tokensPerMin = tokensPerMinute(usage?.outputTokens, outputStartedAt.get(id), ts);
  return {
    ...projection,
    outputStartedAt: removeEntry(outputStartedAt, id),
    subagentSpeedSample: tokensPerMin === undefined ? projection.subagentSpeedSample : { subagentId, tokensPerMin },
  };
}

export const subagentEvents: EventHandlers = {
  'subagent.start': (projection, { data }) => {
    const record = readSubagent(data);
    return record === undefined ? projection : { ...projection, subagents: setEntry(projection.subagents, record.subagentId, record) };
  },

  'subagent.progress': (projection, { data }) => change(projection, data['subagentId'], (record) => progressOf(record, data)),

  'subagent.end': (projection, { data }) =>
    change(projection, data['subagentId'], (record) => ({
      ...record,
      status: data['status'] === 'failed' ? 'error' : data['status'] === 'aborted' ? 'aborted' : 'done',
      ...present({
        summary: textOr(data['summary'], undefined),
        durationMs: numberOr(data['durationMs'], undefined),
        task: nameOf(data['task']),
      }),
    })),

  'subagent.state': (projection, { data: { id, state } }) =>
    change(projection, id, (record) => ({ ...record, status: state === 'running' || state === 'yielded' ? state : 'parked' })),

  'subagent.message': (projection, { data, ts }) => {
    const { subagentId } = data;
    const message = readMessage(data['message']);
    if (message === undefined || !isText(subagentId) || !projection.subagents.has(subagentId)) return projection;
    const measured = message.role === 'assistant' ? measure(projection, subagentId, message, ts) : projection;
    const text = message.parts.find(({ kind }) => kind === 'text')?.text;
    if (text === undefined) return measured;
    return change(measured, subagentId, (record) => ({ ...record, lastText: truncateOneLine(text, LAST_TEXT) }));
  },

  'subagents.snapshot': (projection, { data }) => {
    const subagents = new Map(readList(data['subagents'], readSubagent).map((record) => [record.subagentId, record]));
    if (isLive(projection)) return { ...projection, subagents };
    const queue = fieldsOf(data['queue']);
    return {
      ...projection,
      subagents,
      busy: data['busy'] === true,
      queue: { steering: numberOr(queue['steering'], 0), followUp: numberOr(queue['followUp'], 0) },
    };
  },
};
