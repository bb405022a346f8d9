import type { DraftSelection } from './draft-selection';
import type { ComposerAttachment } from './prompt-attachment';

/** A saved draft as it is handed to a send, which uses it up once the prompt itself is saved. */
export interface DraftHandoff {
  readonly ownerKey: string;
  readonly key: string;
  readonly revision: number;
  readonly text: string;
  readonly attachments: readonly ComposerAttachment[];
  /** What the draft keeps when the rest has gone. */
  readonly staying?: readonly ComposerAttachment[];
  /** The model and thinking level chosen in the composer. */
  readonly draftSelection?: DraftSelection;
}
