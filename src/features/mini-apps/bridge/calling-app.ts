import type { SelectionEntry } from '../../../platform/web-page/port';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import type { Reading } from '../../control-plane/runtime/core';
import type { Letter } from '../model/mail';
import type { PageDocument } from '../open/page-document';

/** The app in whose name a page calls. */
export interface CallingApp {
  readonly id: string;
  /** The account and computer for which it is open. */
  readonly owner: string;
  /** As the computer lists it, or as its package remembers. */
  readonly about: () => ExtItem | null;
  /** The guard of a call. It ends with the page, its owner, and when the computer no longer has the app, even if that comes back. */
  readonly working: () => Reading;
  /**
   * Whether the user has it in front of them, even if a picker or a question of the system lies above it. Not while its page is still
   * covered because nobody knows yet whether they may open it.
   */
  readonly isInFront: () => boolean;
  /** Whether it is known by now that the user may open it. */
  readonly isAllowed: () => boolean;
  /** Up to six entries for the menu over selected text; they go with the document. */
  readonly setSelectionMenu: (entries: readonly SelectionEntry[]) => void;
  /** Answers what waits for the page once it may have that, and nothing when that takes longer than 5 s. */
  readonly takeMail: (document: PageDocument) => Promise<readonly Letter[]>;
}
