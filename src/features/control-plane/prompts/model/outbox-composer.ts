// What an outbox entry remembers of the draft that it came from, so that a failed send can give the user everything back.
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { isRecord } from '../../../../../lib/json';
import type { Unchecked } from '../../../../../lib/json';
import type { OutboxScope } from '../../core/owner-keys';
import { ownerOrNull } from '../../core/snapshot-owner';
import { isComposerAttachment } from './composer-attachment';
import { isDraftSelection } from './draft-selection';
import type { DraftSelection } from './draft-selection';
import type { ComposerAttachment, PromptAttachment } from './prompt-attachment';

type RememberedAttachment = Pick<ComposerAttachment, 'stagingId' | 'name' | 'mime' | 'size' | 'kind' | 'localRef' | 'assetId'>;

export interface OutboxComposerMetadata {
  readonly schema: 1;
  readonly ownerKey: string;
  readonly key: string;
  /** The draft's revision that was handed over. */
  readonly revision: number;
  /** In the order of the entry's own attachments. */
  readonly attachments: readonly RememberedAttachment[];
  readonly draftSelection?: DraftSelection;
}

/** What the record has to agree with. */
interface CarryingEntry {
  readonly scope?: OutboxScope;
  readonly payloadVersion?: number;
  readonly attachments?: readonly PromptAttachment[];
  readonly creationArgs?: object;
  readonly model?: ModelSelection;
  readonly thinkingLevel?: string;
}

const metadataFields: readonly string[] = ['schema', 'ownerKey', 'key', 'revision', 'attachments', 'draftSelection'];
const attachmentFields: readonly string[] = ['stagingId', 'name', 'mime', 'size', 'kind', 'localRef', 'assetId'];
const hasOnly = (record: object, fields: readonly string[]) => Object.keys(record).every((field) => fields.includes(field));
const isName = (value: unknown, limit: number) => typeof value === 'string' && value !== '' && value.length <= limit;

/** Whether the record is well formed and tells of the very entry that carries it. */
export function isOutboxComposerMetadata(value: unknown, entry: CarryingEntry): value is OutboxComposerMetadata {
  if (!isRecord(value) || !hasOnly(value, metadataFields)) return false;
  const { schema, ownerKey, key, revision, attachments, draftSelection }: Unchecked<OutboxComposerMetadata> = value;
  const { scope, payloadVersion, attachments: sent = [] } = entry;
  if (scope === undefined || payloadVersion !== 1 || !Array.isArray(attachments)) return false;
  const owner = ownerOrNull({ ...scope, workspacePath: scope.directory }, 'pc');
  return (
    schema === 1 &&
    owner !== null &&
    ownerKey === owner &&
    isName(ownerKey, 4096) &&
    isName(key, 2048) &&
    Number.isSafeInteger(revision) &&
    (revision as number) >= 1 &&
    attachments.length <= 128 &&
    attachments.length === sent.length &&
    sent.every((attachment, position) => isSameAttachment(attachments[position], attachment, owner)) &&
    (draftSelection === undefined || (isDraftSelection(draftSelection) && isSameSelection(draftSelection, entry)))
  );
}

function isSameAttachment(remembered: unknown, sent: PromptAttachment, owner: string): boolean {
  if (!isRecord(remembered) || !hasOnly(remembered, attachmentFields)) return false;
  if ('stagingRef' in sent) return remembered['stagingId'] === sent.stagingRef && isComposerAttachment(remembered, owner);
  return remembered['mime'] === sent.mime && isComposerAttachment({ ...remembered, inlineDataUrl: sent.url }, owner);
}

function isSameSelection({ model, thinkingLevel }: DraftSelection, entry: CarryingEntry): boolean {
  const isNew = entry.creationArgs !== undefined;
  const sameModel = model?.providerId === entry.model?.providerId && model?.modelId === entry.model?.modelId;
  return (
    (sameModel || !(isNew || entry.model !== undefined)) &&
    (thinkingLevel === entry.thinkingLevel || !(isNew || entry.thinkingLevel !== undefined))
  );
}
