// The changes that the outbox knows. Each answers the new list, or the very same one when there is nothing to write.
import { codedError } from '../../../../../lib/coded-error';
import { present } from '../../../../../lib/json';
import { isPromptAcceptance } from '../../../../../shared/agent-contract/prompt-acceptance';
import type { PromptAcceptance } from '../../../../../shared/agent-contract/prompt-acceptance';
import { outboxScopeKey } from '../../core/owner-keys';
import type { OutboxScope } from '../../core/owner-keys';
import { knownWorkTarget, OUTBOX_LIMIT } from './outbox-entry';
import type { OutboxEntry } from './outbox-entry';
import { PENDING_ID } from './pending-first-message';

export type Outbox = readonly OutboxEntry[];

const scopeIdentity = (scope: OutboxScope | undefined) => (scope === undefined ? '' : outboxScopeKey(scope));

function payloadIdentity(entry: OutboxEntry): string {
  const { sessionId, clientRequestId, text, ts, attachments = [], queue, directory, payloadVersion, scope, model, thinkingLevel } = entry;
  const sent = attachments.map((one) => ('stagingRef' in one ? ['staging', one.stagingRef] : ['inline', one.mime, one.url]));
  const place = [queue, directory, payloadVersion, scopeIdentity(scope)];
  return JSON.stringify([sessionId, clientRequestId, text, ts, sent, ...place, model?.providerId, model?.modelId, thinkingLevel]);
}

function creationIdentity({ creationArgs }: OutboxEntry): string {
  if (creationArgs === undefined) return '';
  const { title, workspace, selectedModel, thinkingLevel } = creationArgs;
  return JSON.stringify([title, workspace, selectedModel?.providerId, selectedModel?.modelId, thinkingLevel]);
}

const withWorkTarget = (entry: OutboxEntry): OutboxEntry => {
  const workTargetKey = knownWorkTarget(entry);
  return workTargetKey === undefined ? entry : { ...entry, workTargetKey };
};

/** Fails with `missing` when there is no such prompt. */
export function requireEntry(outbox: Outbox, clientRequestId: string, missing: string): OutboxEntry {
  const entry = outbox.find((one) => one.clientRequestId === clientRequestId);
  if (entry === undefined) throw codedError(missing);
  return entry;
}

const replace = (outbox: Outbox, entry: OutboxEntry) => outbox.map((one) => (one.clientRequestId === entry.clientRequestId ? entry : one));

/** Saving the same prompt again is no change, whatever has been learned of it since. */
export function addEntry(outbox: Outbox, entry: OutboxEntry): Outbox {
  const stored = outbox.find(({ clientRequestId }) => clientRequestId === entry.clientRequestId);
  if (stored === undefined) {
    if (outbox.length >= OUTBOX_LIMIT) throw codedError('outbox_full');
    return [...outbox, withWorkTarget(entry)];
  }
  const isSame =
    payloadIdentity(stored) === payloadIdentity(entry) &&
    (entry.creationArgs === undefined || creationIdentity(stored) === creationIdentity(entry)) &&
    (entry.composer === undefined || JSON.stringify(stored.composer) === JSON.stringify(entry.composer));
  if (!isSame) throw codedError('outbox_payload_conflict');
  return outbox;
}

/** Gives the prompt its newly created session. */
export function bindSession(outbox: Outbox, clientRequestId: string, sessionId: string, scope: OutboxScope): Outbox {
  const entry = requireEntry(outbox, clientRequestId, 'outbox_creation_missing');
  if (sessionId.trim() === '' || sessionId === PENDING_ID) throw codedError('outbox_creation_missing');
  if (scopeIdentity(entry.scope) !== outboxScopeKey(scope)) throw codedError('outbox_scope_mismatch');
  const { creationPending, ...bound } = entry;
  if (creationPending !== true) {
    if (entry.sessionId !== sessionId) throw codedError('outbox_creation_conflict');
    return outbox;
  }
  return replace(outbox, withWorkTarget({ ...bound, sessionId }));
}

export function acknowledge(outbox: Outbox, clientRequestId: string, ack: unknown, answeredBy?: string): Outbox {
  if (!isPromptAcceptance(ack)) throw codedError('prompt_ack_shape');
  if (ack.clientRequestId !== undefined && ack.clientRequestId !== clientRequestId) throw codedError('prompt_ack_intent_mismatch');
  const entry = requireEntry(outbox, clientRequestId, 'outbox_intent_missing');
  if (entry.creationPending === true) throw codedError('outbox_creation_pending');
  if (entry.ack !== undefined && entry.ack.messageId !== ack.messageId) throw codedError('prompt_ack_message_mismatch');
  return replace(outbox, { ...entry, ack: mergeAcceptance(entry.ack, ack), ...present({ answeredBy }) });
}

/** What the computer had taken is lost with its program: nobody has the prompt now. */
export function disown(outbox: Outbox, clientRequestId: string): Outbox {
  const stored = outbox.find((one) => one.clientRequestId === clientRequestId);
  if (stored?.ack === undefined) return outbox;
  const { ack: _, answeredBy: _by, ...entry } = stored;
  return replace(outbox, entry);
}

/** What is known never becomes unknown again; "completed" and a confirmed execution are final. */
function mergeAcceptance(known: PromptAcceptance | undefined, news: PromptAcceptance): PromptAcceptance {
  if (known === undefined) return news;
  const isKnown = known.status !== 'acceptance_unknown';
  const saysNothing = news.status === undefined || news.status === 'acceptance_unknown';
  const merged = news.status === 'acceptance_unknown' && isKnown ? known : { ...known, ...news };
  const keepsStatus = known.status !== undefined && (known.status === 'completed' || (isKnown && saysNothing));
  const isConfirmed = known.execution === 'confirmed' || news.execution === 'confirmed';
  return {
    ...merged,
    ...(keepsStatus ? { status: known.status } : {}),
    ...(isConfirmed ? { execution: 'confirmed' } : {}),
  };
}

export function dropEntry(outbox: Outbox, clientRequestId: string): Outbox {
  const left = outbox.filter((entry) => entry.clientRequestId !== clientRequestId);
  return left.length === outbox.length ? outbox : left;
}
