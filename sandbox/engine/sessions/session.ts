// One session as the engine holds it. Never changed in place: whoever keeps an old one can still read what it was.
import type { JsonRecord } from '../../../lib/json';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import type { MobileSession } from '../../../shared/agent-contract/mobile-sync/sessions';
import type { ViewQueueEntry, RequestReceipt, MobileTerminal, MobileViewItem } from '../../../shared/agent-contract/mobile-sync/view';

export interface Todo {
  readonly content: string;
  readonly status: 'pending' | 'in_progress' | 'completed' | 'abandoned' | 'blocked';
  readonly phase?: string;
}

export interface ToolCall {
  readonly toolCallId: string;
  /** The assistant message that made the call. */
  readonly messageId: string;
  readonly tool: string;
  readonly title: string;
  readonly args: JsonRecord;
  readonly status: 'running' | 'success' | 'error';
  readonly startedAt: number;
  readonly [field: string]: unknown;
}

export interface Subagent {
  readonly subagentId: string;
  readonly parentToolCallId: string;
  readonly nickname: string;
  readonly task: string;
  readonly status: 'running' | 'done' | 'error' | 'aborted';
  readonly startedAt: number;
  readonly [field: string]: unknown;
}

export interface StopEpisode {
  readonly epoch: number;
  readonly ownerEpoch: number;
  readonly count: 0 | 1 | 2;
  readonly phase: 'idle' | 'settling' | 'continuing' | 'stopped';
  readonly lastActionId?: string;
}

export interface Session {
  readonly id: string;
  readonly title: string;
  readonly workspace: string;
  readonly createdAt: number;
  readonly updatedAt: number;
  /** Made ahead of its first message: nobody sees it until that is sent. */
  readonly isPrepared: boolean;
  readonly model: ModelSelection;
  readonly thinkingLevel: MobileSession['thinkingLevel'];

  /** Names the run of revisions; a new one starts them anew. */
  readonly epoch: string;
  readonly revision: number;
  /** The messages, by ordinal. */
  readonly items: readonly MobileViewItem[];
  readonly removed: readonly string[];
  readonly queue: readonly ViewQueueEntry[];
  readonly receipts: Readonly<Record<string, RequestReceipt>>;
  readonly busy: boolean;
  readonly turnStartedAt: number | null;
  readonly terminal?: MobileTerminal;

  readonly tools: readonly ToolCall[];
  readonly subagents: readonly Subagent[];
  readonly todos: readonly Todo[];
  /** Notices, compactions and the like, by the name under which a page carries them. */
  readonly marks: Readonly<Record<string, readonly JsonRecord[]>>;
  readonly stats: JsonRecord | null;
  readonly stop: StopEpisode;

  /** Grows with every change of any kind. */
  readonly version: number;
  /** The number of the last event about this session. */
  readonly head: number;
}

export interface NewSession extends Pick<Session, 'id' | 'title' | 'workspace' | 'createdAt' | 'model' | 'thinkingLevel'> {
  readonly isPrepared?: boolean;
}

export function newSession(facts: NewSession): Session {
  return {
    isPrepared: false,
    ...facts,
    updatedAt: facts.createdAt,
    epoch: 'e0',
    revision: 0,
    items: [],
    removed: [],
    queue: [],
    receipts: {},
    busy: false,
    turnStartedAt: null,
    tools: [],
    subagents: [],
    todos: [],
    marks: {},
    stats: null,
    stop: { epoch: 0, ownerEpoch: 0, count: 0, phase: 'idle' },
    version: 0,
    head: 0,
  };
}

export const textOf = (item: MobileViewItem | undefined): string =>
  item?.message.parts
    .filter(({ kind }) => kind === 'text')
    .map(({ text = '' }) => text)
    .join('') ?? '';

/** What the list of sessions says of it. */
export function rowOf(session: Session): MobileSession {
  const { id, title, workspace, busy, thinkingLevel, model, items, createdAt, updatedAt, terminal } = session;
  return {
    id,
    title,
    workspace,
    status: busy ? 'busy' : 'idle',
    thinkingLevel,
    model,
    messageCount: items.length,
    createdAt,
    updatedAt,
    ...(terminal === undefined ? {} : { lastTerminal: { reason: terminal.reason, at: terminal.at } }),
  };
}

export function queueFacts({ queue, stop }: Session) {
  const steering = queue.filter(({ queue: name }) => name === 'steer').length;
  return {
    steering,
    followUp: queue.length - steering,
    items: queue.map(({ messageId, queue: name, text }) => ({ messageId, queue: name, text })),
    stopEpisode: stop,
  };
}
