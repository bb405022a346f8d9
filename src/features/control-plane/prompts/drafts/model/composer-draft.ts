// What the user is composing, as it is saved: text, cursor, attachments, and the model chosen for it.
import { isRecord, isText, isWhole, parseJson, present } from '../../../../../../lib/json';
import type { JsonRecord, Unchecked } from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import { isComposerAttachment } from '../../model/composer-attachment';
import { DraftIntegrityError } from '../../model/draft-integrity-error';
import { isDraftSelection } from '../../model/draft-selection';
import type { DraftSelection } from '../../model/draft-selection';
import type { ComposerAttachment } from '../../model/prompt-attachment';

/** Nobody changes a content that was handed over: a draft full of pictures is never copied. */
export interface DraftContent {
  readonly text: string;
  readonly attachments: readonly ComposerAttachment[];
  /** In UTF-16 units of the text. */
  readonly selection: { readonly start: number; readonly end: number };
  /** The model and thinking level chosen in the composer. */
  readonly draftSelection?: DraftSelection;
  /** What else belongs to the text, as whoever it is written to needs it. */
  readonly beside?: JsonRecord;
}

export interface ComposerDraft extends DraftContent {
  readonly schema: 1;
  readonly ownerKey: string;
  readonly key: string;
  /** Rises with every change, but not when a file of it has come to the computer; the first one after a send is 1 again. */
  readonly revision: number;
  readonly savedAt: number;
}

/** What was written after a record that holds large pictures, and is kept beside it. */
export interface NewerWords extends Omit<DraftContent, 'attachments'> {
  /** The revision of that record. Beside any other these words mean nothing. */
  readonly record: number;
  readonly revision: number;
  readonly savedAt: number;
}

/** Only the content, its fields in the order in which they are saved. */
export const contentOf = ({ text, attachments, selection, draftSelection, beside }: DraftContent): DraftContent => ({
  text,
  attachments,
  selection: { start: selection.start, end: selection.end },
  ...present({ draftSelection, beside }),
});

export const sameContent = (a: DraftContent, b: DraftContent): boolean => sameFact(contentOf(a), contentOf(b));

export const isEmptyDraft = ({ text, attachments }: DraftContent): boolean => text.trim() === '' && attachments.length === 0;

export function isDraftContent(value: Unchecked<DraftContent>, ownerKey: string): value is DraftContent {
  const { text, attachments, selection, draftSelection, beside } = value;
  return (
    isText(text) &&
    Array.isArray(attachments) &&
    attachments.every((attachment) => isComposerAttachment(attachment, ownerKey)) &&
    isRecord(selection) &&
    isWhole(selection['start']) &&
    isWhole(selection['end']) &&
    selection['start'] <= selection['end'] &&
    selection['end'] <= text.length &&
    (draftSelection === undefined || isDraftSelection(draftSelection)) &&
    (beside === undefined || isRecord(beside))
  );
}

/** A damaged draft is refused, never repaired: its text may still be saved by hand. */
export function decodeDraft(text: string, ownerKey: string, key: string): ComposerDraft {
  const draft = parse(text);
  const { schema, revision, savedAt }: Unchecked<ComposerDraft> = draft;
  const isSound =
    schema === 1 &&
    draft['ownerKey'] === ownerKey &&
    draft['key'] === key &&
    isWhole(revision) &&
    revision >= 1 &&
    Number.isFinite(savedAt) &&
    isDraftContent(draft, ownerKey);
  if (!isSound) throw new DraftIntegrityError();
  return draft as unknown as ComposerDraft;
}

/** Whether they fit their record is for whoever puts them together. */
export function decodeNewerWords(text: string | null): NewerWords | null {
  if (text === null) return null;
  const words = parse(text);
  const { record, revision, savedAt }: Unchecked<NewerWords> = words;
  if (!isWhole(record) || !isWhole(revision) || revision < record || !Number.isFinite(savedAt)) throw new DraftIntegrityError();
  return words as unknown as NewerWords;
}

/** The draft key that a stored text names, whatever else is in it. */
export function keyInDraft(text: string): unknown {
  return parse(text)['key'];
}

function parse(text: string) {
  const value = parseJson(text);
  if (!isRecord(value)) throw new DraftIntegrityError();
  return value;
}
