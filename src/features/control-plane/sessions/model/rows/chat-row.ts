// What the conversation screen draws of a session: its rows, the line below them and the extras of its toolbar.
//
// A row is a plain record; one that did not change is the very object of the list before, so that comparing objects is
// enough to know what to draw again.
import type {
  Attachment,
  ErrorClass,
  FileChange,
  NoticeJob,
  NoticeSegment,
  RegisteredImage,
  TodoItem,
  TurnTiming,
} from '../projection/session-records';
import type { ImageScope } from './image-scope';

interface RowOf<Kind extends string> {
  readonly kind: Kind;
  /** Unique within a list; it stays with its content for life. */
  readonly id: string;
}

export type UserRowPart =
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'image'; readonly uri: string; readonly name?: string | undefined; readonly image?: RegisteredImage | undefined }
  | { readonly type: 'file'; readonly file: Attachment }
  /** A file of the phone that is on its way. */
  | { readonly type: 'sent'; readonly name: string; readonly isPicture: boolean };

/** A user's message, or a send that the engine does not show yet. At most one of the three marks is set. */
export interface UserRow extends RowOf<'user'> {
  readonly parts: readonly UserRowPart[];
  /** The phone cannot tell whether the engine received it. */
  readonly unconfirmed?: true | undefined;
  readonly failed?: true | undefined;
  /** The reason of a failure, where it is known. */
  readonly why?: string | undefined;
  readonly deliveryState?: 'sending' | undefined;
}

/** One text of an answer. */
export interface AssistantRow extends RowOf<'assistant'> {
  readonly text: string;
  /** Only on the last text of a message that is still arriving. */
  readonly streaming: boolean;
  /** Only on the last text of a finished message. */
  readonly turnTiming?: TurnTiming | undefined;
  /** This and the following fields stand together on texts that may show images of the computer. */
  readonly sessionId?: string | undefined;
  readonly messageId?: string | undefined;
  readonly partId?: string | undefined;
  readonly imageScope?: ImageScope | undefined;
  /** Changes when the engine has rebuilt the session's history. */
  readonly imageGeneration?: string | undefined;
}

export type ToolIcon = 'read' | 'run' | 'search' | 'write' | 'edit' | 'checkpoint' | 'subagent' | 'memory' | 'tool' | 'think';
export type ActivityStatus = 'running' | 'error' | 'done';

export interface ToolGroupItem {
  /** Absent on a thinking block. */
  readonly tool?: string | undefined;
  readonly icon: ToolIcon;
  readonly title: string;
  readonly status: ActivityStatus;
  readonly durationMs?: number | undefined;
  /** Only while it runs. */
  readonly startedAt?: number | undefined;
  readonly fileChanges?: readonly FileChange[] | undefined;
  readonly result?: string | undefined;
  readonly images?: readonly RegisteredImage[] | undefined;
  readonly imageError?: string | undefined;
}

/** Consecutive tool calls and thinking blocks. */
export interface ToolGroupRow extends RowOf<'tool-group'> {
  readonly status: ActivityStatus;
  readonly count: number;
  /** The last two items. */
  readonly recent: readonly Pick<ToolGroupItem, 'icon' | 'title'>[];
  readonly items: readonly ToolGroupItem[];
}

interface ImageGroupTool {
  readonly id: string;
  readonly title?: string | undefined;
  readonly args?: string | undefined;
  readonly durationMs?: number | undefined;
  readonly result?: string | undefined;
}

/** Images that tool calls showed to the model. */
export interface ImageGroupRow extends RowOf<'image-group'> {
  readonly sessionId: string;
  readonly images: readonly RegisteredImage[];
  readonly tools: readonly ImageGroupTool[];
}

type AskOutcome = 'answered' | 'timed_out' | 'cancelled' | 'redirected' | 'unavailable' | 'error';

export interface QuestionRow extends RowOf<'question'> {
  readonly question: string;
  readonly answered: boolean;
  /** Only when a tool call asked. */
  readonly outcome?: AskOutcome | undefined;
  readonly answerPreview?: string | undefined;
}

/** The list that one todo call wrote. */
export interface TodoRow extends RowOf<'todo'> {
  readonly items: readonly TodoItem[];
  /** What changed, or what the call is doing. */
  readonly delta?: string | undefined;
}

/** A call that spawned subagents; their rows follow it. */
export interface TaskSpawnRow extends RowOf<'task-spawn'> {
  readonly status: ActivityStatus;
  readonly title: string;
  readonly count: number;
  readonly totalCalls: number;
  readonly totalTokens: number;
}

/** Who a subagent is, and how far it has come. */
interface SubagentWork {
  readonly subagentId: string;
  readonly nickname: string;
  readonly identity?: string | undefined;
  readonly startedAt?: number | undefined;
  readonly durationMs?: number | undefined;
  readonly toolCount?: number | undefined;
  readonly tokens?: number | undefined;
  readonly currentTool?: string | undefined;
  readonly currentToolDetail?: string | undefined;
  readonly lastText?: string | undefined;
}

/** Its identity stands there only when it says more than the nickname. */
export interface SubagentRow extends RowOf<'subagent'>, SubagentWork {
  readonly status: ActivityStatus | 'aborted';
  readonly task: string;
  /** Never while it runs. */
  readonly summary?: string | undefined;
}

export interface CompactRow extends RowOf<'compact'> {
  /** 0 when unknown, as `toTokens`. */
  readonly fromTokens: number;
  readonly toTokens: number;
  /** With it the archive can be opened at this compaction. */
  readonly compactionId?: string | undefined;
}

/** What a compaction left in the place of older messages. */
export interface CompactionSummaryRow extends RowOf<'compaction-summary'> {
  readonly summary: string;
  readonly tokensBefore?: number | undefined;
  readonly compactionId?: string | undefined;
}

/** A line of session information. */
export interface NoticeRow extends RowOf<'notice'> {
  readonly text: string;
  /** "notice.info", "notice.warning", "notice.error", "todo.reminder", "command.output", "branch.summary" or "role:system". */
  readonly noticeKey?: string | undefined;
  readonly customType?: string | undefined;
  readonly attribution?: string | undefined;
  readonly details?: unknown;
}

export interface JobRow extends RowOf<'job'> {
  readonly jobs: readonly NoticeJob[];
  readonly segments: readonly NoticeSegment[];
}

export interface PermissionRow extends RowOf<'permission'> {
  readonly tool: string;
  readonly decision: 'allow' | 'always' | 'deny';
}

export interface ErrorRow extends RowOf<'error'> {
  readonly cls: ErrorClass;
  readonly text: string;
  readonly providerId?: string | undefined;
  readonly fennErrorType?: string | undefined;
  /** The message that failed: the ids of its rows begin with "t_", this and "_". */
  readonly messageId?: string | undefined;
}

/** A message that waits: at the engine, or on the phone. */
export interface HeldRow extends RowOf<'held'> {
  readonly text: string;
  /** "steer" or "followUp" at the engine, "sending" or "confirming" on the phone; absent when unknown. */
  readonly queue?: string | undefined;
  /** Where it has files. */
  readonly parts?: readonly UserRowPart[] | undefined;
}

export interface ImageRow extends RowOf<'image'> {
  readonly uri: string;
  readonly image?: RegisteredImage | undefined;
  readonly name?: string | undefined;
}

/** Content that has no row of its own. */
export interface FallbackRow extends RowOf<'fallback'> {
  readonly rawType: string;
  readonly text: string;
}

export type ChatRow =
  | UserRow
  | AssistantRow
  | ToolGroupRow
  | ImageGroupRow
  | QuestionRow
  | TodoRow
  | TaskSpawnRow
  | SubagentRow
  | CompactRow
  | CompactionSummaryRow
  | NoticeRow
  | JobRow
  | PermissionRow
  | ErrorRow
  | HeldRow
  | ImageRow
  | FallbackRow;

/** What the session is doing right now; there is none while it is idle. */
export interface TailStatus {
  readonly active: true;
  readonly label: string;
  /** The last sentence of the current thinking. */
  readonly ticker?: string | undefined;
  /** The phone's sends that wait while the session is busy. */
  readonly queued?: readonly string[] | undefined;
  /** "↑" and "↓" with the token counts of the turn. */
  readonly tokens?: string | undefined;
  /** How long the turn ran when this was made; the screen counts on from `sinceMs`. */
  readonly elapsedMs?: number | undefined;
  readonly sinceMs?: number | undefined;
}

export interface UsageLine {
  readonly input: number;
  readonly output: number;
  readonly cost?: number | undefined;
  /** Whole per cent of the context window; null when its size is unknown. */
  readonly ctxPercent: number | null;
  readonly contextUsed: number;
  readonly contextLimit: number;
  readonly cacheRead: number;
  readonly cacheWrite: number;
}

export interface SubagentSummary extends SubagentWork {
  readonly agentName?: string | undefined;
  readonly task?: string | undefined;
  readonly status?: string | undefined;
  readonly contextTokens?: number | undefined;
}

/** The file changes that followed one user message. */
export interface ChangeRound {
  /** The id of that message, or "pre" for changes before the first one. */
  readonly key: string;
  /** The message on one line. */
  readonly preview: string;
  readonly files: readonly FileChange[];
  readonly additions: number;
  readonly deletions: number;
}

/** What the toolbar of a conversation shows. */
export interface SessionExtras {
  /** Prompts of this phone that wait while the session is busy. */
  readonly queued: readonly string[];
  /** How many prompts the engine holds queued. */
  readonly queuedEngine: number;
  readonly queuedEngineItems: readonly { readonly id: string; readonly text: string }[];
  readonly todos: readonly TodoItem[];
  /** Newest first. */
  readonly subagents: readonly SubagentSummary[];
  readonly changes: { readonly rounds: readonly ChangeRound[]; readonly additions: number; readonly deletions: number };
}
