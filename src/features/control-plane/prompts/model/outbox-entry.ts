// One prompt on its way to the computer, as it is saved before anything is sent, and the whole list of them.
import { codedError } from '../../../../../lib/coded-error';
import { isRecord, isText, orMissing, parseJson } from '../../../../../lib/json';
import type { Unchecked } from '../../../../../lib/json';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { isPromptAcceptance } from '../../../../../shared/agent-contract/prompt-acceptance';
import type { PromptAcceptance } from '../../../../../shared/agent-contract/prompt-acceptance';
import type { OutboxScope } from '../../core/owner-keys';
import { formatSessionTargetKey, legacyWorkSessionTarget } from '../../core/session-target';
import { isOutboxComposerMetadata } from './outbox-composer';
import type { OutboxComposerMetadata } from './outbox-composer';
import { PENDING_ID } from './pending-first-message';
import type { PromptAttachment } from './prompt-attachment';

export const OUTBOX_LIMIT = 50;

/** What the user reads of a saved list that makes no sense. */
export const OUTBOX_UNREADABLE = '本地未送达记录无法读取，原文件已保留';

export const isRequestId = (id: string): boolean => /^[A-Za-z0-9][\w.:-]{0,127}$/.test(id);

/** What a new session is created with. */
interface SessionCreationArgs {
  readonly workspace: string;
  readonly title?: string;
  readonly selectedModel?: ModelSelection | null;
  readonly thinkingLevel?: string;
}

export interface OutboxEntry {
  /** Empty while the session is still being created. */
  readonly sessionId: string;
  /** Names the prompt here and at the engine, also when it is sent again. */
  readonly clientRequestId: string;
  readonly text: string;
  /** When it was first sent; kept on retries. */
  readonly ts: number;
  readonly attachments?: readonly PromptAttachment[];
  readonly queue?: 'steer' | 'followUp' | 'interrupt';
  readonly model?: ModelSelection;
  readonly thinkingLevel?: string;
  readonly composer?: OutboxComposerMetadata;
  readonly directory?: string;
  /** Whom it belongs to. */
  readonly scope?: OutboxScope;
  /** 1 when the entry carries all that a retry needs. */
  readonly payloadVersion?: number;
  readonly creationPending?: boolean;
  readonly creationArgs?: SessionCreationArgs;
  /** Derived from scope and session; never given by callers. */
  readonly workTargetKey?: string;
  readonly ack?: PromptAcceptance;
  /** The run of the computer's program that has said so. */
  readonly answeredBy?: string;
}

/** The saved list. One bad entry condemns it whole: a prompt must neither vanish nor go to the wrong place. */
export function decodeOutbox(text: string): readonly OutboxEntry[] {
  const entries = parse(text);
  const ids = new Set(entries.map(({ clientRequestId }) => clientRequestId));
  if (entries.length > OUTBOX_LIMIT || ids.size !== entries.length) throw codedError('outbox_integrity');
  return entries;
}

/** The key of the work session that the entry goes to; undefined while there is none. */
export function knownWorkTarget({ scope, sessionId }: Pick<OutboxEntry, 'scope' | 'sessionId'>): string | undefined {
  if (scope === undefined || sessionId === '' || sessionId === PENDING_ID) return undefined;
  const { environment: env, accountId, deviceId } = scope;
  const target = legacyWorkSessionTarget({ env, accountId, deviceId, sessionId });
  return target === null ? undefined : formatSessionTargetKey(target);
}

function parse(text: string): readonly OutboxEntry[] {
  const value = parseJson(text);
  if (!Array.isArray(value) || !value.every(isOutboxEntry)) throw codedError('outbox_integrity');
  return value;
}

const isOptionalText = orMissing(isText);
const isModel = (value: unknown) => isRecord(value) && isText(value['providerId']) && isText(value['modelId']);

function isOutboxEntry(value: unknown): value is OutboxEntry {
  if (!isRecord(value)) return false;
  const { sessionId, clientRequestId, text, ts, directory, payloadVersion, ack, model, thinkingLevel }: Unchecked<OutboxEntry> = value;
  const { creationPending, creationArgs, scope, queue, attachments, answeredBy }: Unchecked<OutboxEntry> = value;
  const isSound =
    isText(sessionId) &&
    isText(text) &&
    isText(clientRequestId) &&
    isRequestId(clientRequestId) &&
    Number.isFinite(ts) &&
    isOptionalText(directory) &&
    (payloadVersion === undefined || Number.isFinite(payloadVersion)) &&
    (ack === undefined || isPromptAcceptance(ack)) &&
    isOptionalText(answeredBy) &&
    (model === undefined || isModel(model)) &&
    isOptionalText(thinkingLevel) &&
    (creationPending === undefined || typeof creationPending === 'boolean') &&
    (creationArgs === undefined || isCreationArgs(creationArgs)) &&
    (scope === undefined || isOutboxScope(scope)) &&
    (queue === undefined || queue === 'steer' || queue === 'followUp' || queue === 'interrupt') &&
    (attachments === undefined || (Array.isArray(attachments) && attachments.every(isPromptAttachment)));
  return isSound && isConsistent(value as unknown as OutboxEntry);
}

/** What the fields, each sound by itself, must say together. */
function isConsistent(entry: OutboxEntry): boolean {
  const { sessionId, ack, payloadVersion, creationPending, creationArgs, scope, workTargetKey, composer } = entry;
  const isWaiting =
    sessionId === '' && ack === undefined && payloadVersion === 1 && scope !== undefined && creationArgs?.workspace === scope.directory;
  return (
    (workTargetKey === undefined || workTargetKey === knownWorkTarget(entry)) &&
    (creationPending !== true || isWaiting) &&
    (composer === undefined || isOutboxComposerMetadata(composer, entry))
  );
}

function isCreationArgs(value: unknown): value is SessionCreationArgs {
  if (!isRecord(value)) return false;
  const { workspace, title, thinkingLevel, selectedModel } = value;
  const isModelOrNone = selectedModel === undefined || selectedModel === null || isModel(selectedModel);
  return isText(workspace) && isOptionalText(title) && isOptionalText(thinkingLevel) && isModelOrNone;
}

function isOutboxScope(value: unknown): value is OutboxScope {
  if (!isRecord(value)) return false;
  const { accountId, environment, accountBaseUrl, serverBaseUrl, deviceId, directory } = value;
  return (
    (accountId === null || isText(accountId)) &&
    (environment === 'dev' || environment === 'test' || environment === 'production') &&
    [accountBaseUrl, serverBaseUrl, deviceId, directory].every(isText)
  );
}

function isPromptAttachment(value: unknown): value is PromptAttachment {
  if (!isRecord(value)) return false;
  return 'stagingRef' in value ? isText(value['stagingRef']) : isText(value['mime']) && isText(value['url']);
}
