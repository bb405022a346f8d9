// The first message of a new session, while the session is created and the message delivered.
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import type { OutboxScope } from '../../core/owner-keys';
import type { DraftHandoff } from './draft-handoff';
import type { PromptAttachment } from './prompt-attachment';

export interface PendingFirstMessage {
  /** "error": the computer surely has nothing. "unconfirmed": a request went out and its outcome is unknown. */
  readonly status: 'creating' | 'ready' | 'error' | 'unconfirmed';
  readonly text: string;
  readonly attachments: readonly PromptAttachment[];
  readonly model: ModelSelection | null;
  readonly thinkingLevel: string | null;
  /** Shared by the creation of the session and the prompt. */
  readonly clientRequestId: string;
  readonly scope: OutboxScope;
  /** Whether its outbox entry is saved. After an "error" the text is back in its draft, unless this says that it is still there. */
  readonly originalOutboxDurable: boolean;
  /** When it was first tried; kept across retries. */
  readonly since: number;
  /** Whether a request may have reached the engine. */
  readonly promptIssued: boolean;
  /** The draft to use up once the outbox entry is saved. */
  readonly draftHandoff?: DraftHandoff;
  readonly sessionId?: string;
  readonly deliveryConfirmed?: boolean;
  readonly error?: string;
}

/** Stands for the session that the first message is still to get. */
export const PENDING_ID = '__pending__';
