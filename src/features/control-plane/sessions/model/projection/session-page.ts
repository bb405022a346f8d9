// A window of a session's history as the engine sends it.
import { isName, isNumber, isRecord, type JsonRecord, listOf, nameOr, present } from '../../../../../../lib/json';
import { isViewInput, mergeViewPages, type ViewInput } from './canonical-view';
import { readList, readMessage, readSubagent, readToolRecord } from './read-records';
import type { Message, SubagentRecord, ToolRecord } from './session-records';

/** An entry of the history that is no message. */
export interface HistoryRecord extends JsonRecord {
  readonly id: string;
  readonly ts: number;
}

/** Messages are oldest first. */
export interface SessionPage {
  readonly messages: readonly Message[];
  readonly tools: readonly ToolRecord[];
  readonly subagents: readonly SubagentRecord[];
  /** Where the next older page begins; absent at the start of the session. */
  readonly nextCursor?: string;
  readonly busy: boolean;
  readonly turnStartedAt?: unknown;
  readonly view?: ViewInput;
  readonly compactions: readonly HistoryRecord[];
  readonly notices: readonly HistoryRecord[];
  readonly fallbacks: readonly HistoryRecord[];
  readonly meta: readonly HistoryRecord[];
  readonly branchSummaries: readonly HistoryRecord[];
}

const LISTS = ['compactions', 'notices', 'fallbacks', 'meta', 'branchSummaries'] as const;

const readHistoryRecord = (value: unknown) =>
  isRecord(value) && isName(value['id']) && isNumber(value['ts']) ? (value as HistoryRecord) : undefined;

export function readSessionPage(value: object): SessionPage {
  const page = value as JsonRecord;
  const { nextCursor, view } = page;
  const [compactions = [], notices = [], fallbacks = [], meta = [], branchSummaries = []] = LISTS.map((list) =>
    readList(page[list], readHistoryRecord),
  );
  return {
    messages: readList(page['messages'], readMessage),
    tools: readList(page['tools'], readToolRecord),
    subagents: readList(page['subagents'], readSubagent),
    busy: page['busy'] === true,
    turnStartedAt: page['turnStartedAt'],
    ...present({ nextCursor: nameOr(nextCursor, undefined), view: isViewInput(view) ? view : undefined }),
    compactions,
    notices,
    fallbacks,
    meta,
    branchSummaries,
  };
}

/** One page out of two neighbours. Throws when their views belong to different epochs. */
export function mergeHistoryPages(older: object, newer: object): JsonRecord {
  const [before, after] = [older, newer] as readonly [JsonRecord, JsonRecord];
  const joined = (list: string) => [...listOf(before[list]), ...listOf(after[list])];
  const latest = <T>(entries: readonly T[], idOf: (entry: T) => string) => [
    ...new Map(entries.map((entry) => [idOf(entry), entry])).values(),
  ];
  const views = [before['view'], after['view']].filter(isViewInput);
  return {
    messages: joined('messages'),
    tools: latest(readList(joined('tools'), readToolRecord), ({ toolCallId }) => toolCallId),
    subagents: latest(readList(joined('subagents'), readSubagent), ({ subagentId }) => subagentId),
    ...Object.fromEntries(LISTS.map((list) => [list, joined(list)])),
    busy: after['busy'],
    ...present({ view: views.length === 2 ? mergeViewPages(views) : undefined, nextCursor: before['nextCursor'] }),
  };
}
