// The phone's model of one session: everything that the conversation screen shows of it.
//
// It is built by pure functions only. Each takes a projection and an input and answers a projection: the very same object
// when the input changes nothing, so that its holder can tell by identity whether there is anything to publish.
//
// A live projection takes its messages, their order and the engine's queue from the engine's own view of the session
// (`expectsView`, `canonicalView`); an older engine's is built from history pages and single events instead.
import type { AskDialogQuestion } from '../../../prompts/model/ask/ask-dialog';
import type { ChangeRound } from '../rows/chat-row';
import type { CanonicalView } from './canonical-view';
import type { Marker } from './marker';
import type { OptimisticUser } from './optimistic-user';
import type { Message, SessionStats, SubagentRecord, TodoItem, ToolRecord } from './session-records';
import type { Timeline } from './timeline';

/** A question or a permission that waits for the user. */
export type PendingInteraction =
  | { readonly kind: 'permission'; readonly tool?: string; readonly title?: string }
  | {
      readonly kind: 'question';
      readonly title?: string;
      readonly questionKind?: string;
      readonly questions?: readonly AskDialogQuestion[];
      readonly toolCallId?: string;
      readonly sessionId?: string;
      /** What is picked so far, where several choices are asked for one at a time. */
      readonly selected?: readonly string[];
      readonly doneOption?: string;
    };

/** Of a streamed part whose text is known in part already: what an old engine may tell once more. */
export type PartSnapshot =
  /** The text that came with the start of its message, and how far into it repeated pieces have come. */
  | { readonly text: string; readonly replayed: number }
  /** It was read, maybe further than it was told: what was told by then, so many letters, and the pieces since. */
  | { readonly told: string; readonly before: number };

export interface SessionProjection {
  readonly timeline: Timeline;
  readonly messages: ReadonlyMap<string, Message>;
  /** In the order in which they were first stored. */
  readonly markers: ReadonlyMap<string, Marker>;
  /** The assistant messages whose output is still arriving. */
  readonly streaming: ReadonlySet<string>;
  readonly tools: ReadonlyMap<string, ToolRecord>;
  readonly subagents: ReadonlyMap<string, SubagentRecord>;
  readonly pendingInteractions: ReadonlyMap<string, PendingInteraction>;
  /** Receipt keys of questions that were resolved: a later request of the same key is ignored. */
  readonly resolvedQuestionKeys: ReadonlySet<string>;
  /** Receipt keys of tool calls that have ended: a question tool among them never starts again. */
  readonly toolTerminalKeys: ReadonlySet<string>;
  /** Null until a list is known. */
  readonly todos: readonly TodoItem[] | null;
  /** How many prompts the engine holds queued. */
  readonly queue: { readonly steering: number; readonly followUp: number };
  readonly queueItemIds: ReadonlySet<string>;
  /** "steer" for a steering prompt; any other name is a follow-up. */
  readonly queueModes?: ReadonlyMap<string, string>;
  /** Prompts of this phone that show before the engine confirms them, in the order of sending. */
  readonly optimistic: readonly OptimisticUser[];
  /** The engine's own words for what it is doing. */
  readonly activityIntent: string | null;
  readonly busy: boolean;
  readonly compacting: boolean;
  readonly retry: { readonly attempt: number; readonly delayMs: number } | null;
  readonly turnStartedAt: number | null;
  /** When the engine says that the running turn began: usage and activity from before belong to earlier turns. */
  readonly tailTurnOrigin?: number | null;
  readonly stats: SessionStats | null;
  readonly lastUsage: { readonly inputTokens: number; readonly outputTokens: number } | null;
  /** How many markers were appended so far; new marker ids are made from it. */
  readonly markerSeq: number;
  readonly partSnapshots: ReadonlyMap<string, PartSnapshot>;
  /** Where the next older history page begins; null when there is none. */
  readonly historyCursor: string | null;
  readonly loadedHistoryPages: number;
  /** Where pages that were read begin, by their first messages: the cursors of what lies before them. */
  readonly pageStarts?: ReadonlyMap<string, string>;
  /** What messages have changed in files that the phone holds no more. */
  readonly earlierChanges?: readonly ChangeRound[];
  /** When the first output of a message arrived. */
  readonly outputStartedAt: ReadonlyMap<string, number>;
  /** A measured speed; its holder records it and sets the field back to null. */
  readonly speedSample: {
    readonly messageId: string;
    readonly outputTokens: number;
    readonly windowMs: number;
    readonly tokensPerMin: number;
  } | null;
  readonly subagentSpeedSample: { readonly subagentId: string; readonly tokensPerMin: number } | null;
  readonly expectsView?: boolean;
  readonly canonicalView?: CanonicalView;
  /** The row ids that confirmed messages take over from the bubbles that stood for them. */
  readonly canonicalRowIds?: ReadonlyMap<string, string>;
  /** Of messages that went on under a new id: the id under which each showed first. */
  readonly firstIds?: ReadonlyMap<string, string>;
}

export function createProjectorState(): SessionProjection {
  return {
    timeline: [],
    messages: new Map(),
    markers: new Map(),
    streaming: new Set(),
    tools: new Map(),
    subagents: new Map(),
    pendingInteractions: new Map(),
    resolvedQuestionKeys: new Set(),
    toolTerminalKeys: new Set(),
    todos: null,
    queue: { steering: 0, followUp: 0 },
    queueItemIds: new Set(),
    optimistic: [],
    activityIntent: null,
    busy: false,
    compacting: false,
    retry: null,
    turnStartedAt: null,
    stats: null,
    lastUsage: null,
    markerSeq: 0,
    partSnapshots: new Map(),
    historyCursor: null,
    loadedHistoryPages: 0,
    outputStartedAt: new Map(),
    speedSample: null,
    subagentSpeedSample: null,
  };
}

/** What a session starts from when it is met on the live stream. */
export function createLiveProjection(): SessionProjection {
  return { ...createProjectorState(), expectsView: true };
}

/** Whether messages and queue come from the engine's view alone. */
export function isLive({ expectsView, canonicalView }: SessionProjection): boolean {
  return expectsView === true || canonicalView?.ready === true;
}

/** Names a question or a tool call of a session. */
export function questionReceiptKey(sessionId: string | undefined, id: string): string {
  return JSON.stringify([sessionId ?? '', id]);
}

export function clearRetryState(projection: SessionProjection): SessionProjection {
  return projection.retry === null ? projection : { ...projection, retry: null };
}

/** A start time that the engine really gave. */
export function engineTurnOrigin(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
}

/** When the running turn began: by the engine, else as it was known before, else now. */
export function resolveTurnStart(busy: boolean, engineStart: unknown, previous: number | null | undefined, now: number): number | null {
  return busy ? (engineTurnOrigin(engineStart) ?? previous ?? now) : null;
}

/** The session whose message made a call; undefined when that message is not known. */
export function callOwner({ messages }: Pick<SessionProjection, 'messages'>, call: ToolRecord | undefined): string | undefined {
  const owner = messages.get(call?.messageId ?? '')?.sessionId;
  return owner === '' ? undefined : owner;
}
