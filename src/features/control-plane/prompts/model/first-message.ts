// The first message of a new session, as the user sends it, and as it is saved before there is a session.
import { present } from '../../../../../lib/json';
import { sameFact } from '../../../../../lib/same-fact';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import type { OutboxScope } from '../../core/owner-keys';
import type { DraftHandoff } from './draft-handoff';
import { createOutboxComposerMetadata, restoreOutboxComposer } from './outbox-composer';
import type { OutboxEntry } from './outbox-entry';
import type { PendingFirstMessage } from './pending-first-message';
import type { PromptAttachment } from './prompt-attachment';

export interface FirstMessage {
  readonly text: string;
  readonly attachments: readonly PromptAttachment[];
  readonly model: ModelSelection | null;
  readonly thinkingLevel: string | null;
  /** Default: the chosen workspace. */
  readonly directory?: string;
  /** The draft that is used up once the message is saved. */
  readonly draftHandoff?: DraftHandoff;
}

type Content = Pick<PendingFirstMessage, 'text' | 'attachments' | 'model' | 'thinkingLevel'>;

const wordsOf = ({ text, attachments }: Content) => ({ text: text.trim(), attachments });
const choiceOf = ({ model, thinkingLevel }: Content) => [model?.providerId, model?.modelId, thinkingLevel];

/** Whoever answers them. */
export const hasSameWords = (one: Content, other: Content): boolean => sameFact(wordsOf(one), wordsOf(other));

/** The user sends once more what is there already. */
export const isSameMessage = (one: Content, other: Content): boolean =>
  hasSameWords(one, other) && sameFact(choiceOf(one), choiceOf(other));

export function creationEntry(pending: PendingFirstMessage): OutboxEntry {
  const { scope, clientRequestId, text, since, attachments, model, thinkingLevel, draftHandoff } = pending;
  const level = thinkingLevel === null ? {} : { thinkingLevel };
  return {
    sessionId: '',
    clientRequestId,
    text: text.trim(),
    ts: since,
    ...present({ attachments: attachments.length === 0 ? undefined : attachments, model: model ?? undefined }),
    ...level,
    directory: scope.directory,
    scope,
    payloadVersion: 1,
    creationPending: true,
    creationArgs: { workspace: scope.directory, selectedModel: model, ...level },
    ...(draftHandoff === undefined ? {} : { composer: createOutboxComposerMetadata(draftHandoff) }),
  };
}

/** A message of which nothing is known any more but that it was to be sent. */
export function pendingOf(entry: OutboxEntry, scope: OutboxScope, note: string): PendingFirstMessage {
  const { text, attachments = [], model = null, thinkingLevel = null, clientRequestId, ts, sessionId } = entry;
  return {
    status: 'unconfirmed',
    text,
    attachments,
    model,
    thinkingLevel,
    clientRequestId,
    scope,
    originalOutboxDurable: true,
    since: ts,
    promptIssued: true,
    error: note,
    ...present({ draftHandoff: restoreOutboxComposer(entry) ?? undefined, sessionId: sessionId || undefined }),
  };
}
