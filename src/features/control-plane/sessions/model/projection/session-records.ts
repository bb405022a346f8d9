// What the engine says about a session, as the phone keeps it. Fields that are not named here pass through untouched.

/** An image that the engine holds as an asset, known by its content. */
export interface RegisteredImage {
  readonly mime: string;
  /** Where the engine stored it. */
  readonly path: string;
  readonly name: string;
  readonly size: number;
  readonly sha256: string;
  readonly assetId: string;
  readonly url: string;
  /** A second path under which texts may refer to the same image. */
  readonly sourcePath?: string;
  /** How the model saw it; "image-content" and "inspect" mark an image that it viewed. */
  readonly viewEvidence?: string;
}

export interface FileChange {
  readonly path: string;
  readonly additions: number;
  readonly deletions: number;
  readonly tool?: string;
}

export interface TodoItem {
  readonly content: string;
  /** "completed" and "done" count as completed; "in_progress", "abandoned" and "blocked" have a meaning too. */
  readonly status: string;
  readonly phase?: string;
}

export interface TodoSnapshot {
  readonly items: readonly TodoItem[];
}

/** An image or another file that came with a message. */
export interface Attachment {
  readonly mime?: string;
  readonly url?: string;
  readonly name?: string;
  /** Under which the computer keeps it. */
  readonly assetId?: string;
  readonly size?: number;
}

export interface MessagePart {
  readonly id: string;
  /** "text", "thinking", "redactedThinking", "tool", "image", "attachment", "command", "compaction", "fallback", or one not known yet. */
  readonly kind: string;
  readonly text?: string;
  readonly toolCallId?: string;
  readonly image?: Attachment;
  readonly attachment?: Attachment;
  readonly command?: string;
  readonly tokensBefore?: number;
  readonly label?: string;
  readonly data?: unknown;
}

export interface MessageUsage {
  readonly inputTokens: number;
  readonly outputTokens: number;
}

interface MessageError {
  readonly message?: string;
  readonly providerId?: string;
  readonly fennErrorType?: string;
}

export interface Message {
  readonly id: string;
  readonly sessionId: string;
  /** "user", "assistant" or "system". */
  readonly role: string;
  readonly createdAt: number;
  readonly parts: readonly MessagePart[];
  /** The id of the message that this one continues. */
  readonly previousMessageId?: string;
  /** The engine still holds this user message in its queue. */
  readonly queued?: boolean;
  readonly steering?: boolean;
  readonly finishReason?: string;
  readonly usage?: MessageUsage;
  readonly error?: MessageError;
  readonly displayText?: string;
  /** Written for the model, never shown. */
  readonly developer?: boolean;
  readonly turnTiming?: unknown;
}

export interface ToolRecord {
  readonly toolCallId: string;
  readonly messageId?: string;
  readonly tool?: string;
  readonly title?: string;
  readonly intent?: string;
  readonly args?: Readonly<Record<string, unknown>>;
  /** "running", "success" or "error". */
  readonly status?: string;
  readonly startedAt?: number;
  readonly error?: string;
  readonly durationMs?: number;
  readonly result?: unknown;
  readonly todoSnapshot?: unknown;
  readonly images?: readonly unknown[];
  readonly fileChanges?: readonly FileChange[];
  /** A history page holds the call without its result. */
  readonly historyResultMissing?: boolean;
}

export interface SubagentRecord {
  readonly subagentId: string;
  readonly parentToolCallId?: string;
  /** "running", "done", "error", "aborted", "parked" or "yielded". */
  readonly status?: string;
  readonly startedAt?: number;
  readonly nickname?: string;
  readonly identity?: string;
  readonly title?: string;
  readonly agentName?: string;
  readonly task?: string;
  readonly lastText?: string;
  readonly recentTools?: readonly unknown[];
  readonly currentTool?: string;
  readonly currentToolDetail?: string;
  readonly toolCount?: number;
  readonly tokens?: number;
  readonly contextTokens?: number;
  readonly cost?: number;
  readonly durationMs?: number;
  readonly resolvedModel?: string;
  readonly summary?: string;
}

/** What the session has used so far, as the engine counts it. */
export interface SessionStats {
  readonly inputTokens: number;
  readonly outputTokens?: number;
  readonly cost?: number;
  readonly contextUsed?: number;
  readonly contextLimit?: number;
  readonly cacheReadTokens?: number;
  readonly cacheWriteTokens?: number;
}

/** One line or one report out of a notice about background jobs. */
export interface NoticeSegment {
  readonly format: 'text' | 'markdown';
  readonly text: string;
  /** The text is only the beginning of a longer output. */
  readonly truncated?: true;
}

export interface NoticeJob {
  readonly jobId?: string;
  readonly type?: string;
  readonly label?: string;
  readonly durationMs?: number;
}

/** When a finished turn began and ended, in milliseconds. */
export interface TurnTiming {
  readonly startedAt: number;
  readonly endedAt: number;
  readonly durationMs: number;
}

export type ErrorClass = 'credits_required' | 'provider_quota' | 'generic';
