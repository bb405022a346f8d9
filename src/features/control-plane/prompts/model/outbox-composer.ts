// What an outbox entry remembers of the draft that it came from, so that a failed send can give the user everything back.
import { hasOnly, isNameUpTo, isRecord, isWhole, present } from '../../../../../lib/json';
import type { Unchecked } from '../../../../../lib/json';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { identityOfScope, type OutboxScope, workspaceSnapshotOwner } from '../../core/owner-keys';
import { isComposerAttachment } from './composer-attachment';
import type { DraftHandoff } from './draft-handoff';
import { DraftIntegrityError } from './draft-integrity-error';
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

/** Whether the record is well formed, whatever carries it. */
function isMetadata(value: unknown): value is OutboxComposerMetadata {
  if (!isRecord(value) || !hasOnly(value, metadataFields)) return false;
  const { schema, ownerKey, key, revision, attachments, draftSelection }: Unchecked<OutboxComposerMetadata> = value;
  return (
    schema === 1 &&
    isNameUpTo(4096)(ownerKey) &&
    isNameUpTo(2048)(key) &&
    isWhole(revision) &&
    revision >= 1 &&
    Array.isArray(attachments) &&
    attachments.length <= 128 &&
    attachments.every((attachment) => isRecord(attachment) && hasOnly(attachment, attachmentFields)) &&
    (draftSelection === undefined || isDraftSelection(draftSelection))
  );
}

/** Whether the record is well formed and tells of the very entry that carries it. */
export function isOutboxComposerMetadata(value: unknown, entry: CarryingEntry): value is OutboxComposerMetadata {
  const { scope, payloadVersion, attachments: sent = [] } = entry;
  if (scope === undefined || payloadVersion !== 1 || !isMetadata(value)) return false;
  const owner = workspaceSnapshotOwner(identityOfScope(scope));
  return (
    owner !== null &&
    value.ownerKey === owner &&
    value.attachments.length === sent.length &&
    sent.every((attachment, position) => isSameAttachment(value.attachments[position], attachment, owner)) &&
    (value.draftSelection === undefined || isSameSelection(value.draftSelection, entry))
  );
}

/** What an entry is to remember of the draft that was handed over. */
export function createOutboxComposerMetadata({
  ownerKey,
  key,
  revision,
  attachments,
  draftSelection,
}: DraftHandoff): OutboxComposerMetadata {
  const remembered = attachments.map(({ stagingId, name, mime, size, kind, localRef, assetId }) => ({
    stagingId,
    name,
    mime,
    size,
    kind,
    ...present({ localRef, assetId }),
  }));
  const metadata = { schema: 1, ownerKey, key, revision, attachments: remembered, ...present({ draftSelection }) } as const;
  if (!attachments.every((attachment) => isComposerAttachment(attachment, ownerKey)) || !isMetadata(metadata))
    throw new DraftIntegrityError('draft_outbox_metadata');
  return metadata;
}

/** The draft as it was handed over, for an entry that never arrived; null when it came from no draft. Nothing is staged again. */
export function restoreOutboxComposer(entry: CarryingEntry & { readonly text: string; readonly composer?: unknown }): DraftHandoff | null {
  const { composer, text, attachments: sent = [] } = entry;
  if (composer === undefined) return null;
  if (!isOutboxComposerMetadata(composer, entry)) throw new DraftIntegrityError('draft_outbox_metadata');
  const { ownerKey, key, revision, draftSelection } = composer;
  const attachments = composer.attachments.map((attachment, position) => {
    const original = sent[position];
    const inline = original !== undefined && 'url' in original ? { inlineDataUrl: original.url } : {};
    return { ...attachment, ...inline, submitted: true, needsRestage: false };
  });
  return { ownerKey, key, revision, text, attachments, ...present({ draftSelection }) };
}

function isSameAttachment(remembered: RememberedAttachment | undefined, sent: PromptAttachment, owner: string): boolean {
  if ('stagingRef' in sent) return remembered?.stagingId === sent.stagingRef && isComposerAttachment(remembered, owner);
  return remembered?.mime === sent.mime && isComposerAttachment({ ...remembered, inlineDataUrl: sent.url }, owner);
}

function isSameSelection({ model, thinkingLevel }: DraftSelection, entry: CarryingEntry): boolean {
  const isNew = entry.creationArgs !== undefined;
  const sameModel = model?.providerId === entry.model?.providerId && model?.modelId === entry.model?.modelId;
  return (
    (sameModel || !(isNew || entry.model !== undefined)) &&
    (thinkingLevel === entry.thinkingLevel || !(isNew || entry.thinkingLevel !== undefined))
  );
}
