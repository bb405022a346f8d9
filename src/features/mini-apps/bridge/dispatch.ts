// Answers the calls of a mini app's page.
import type { SelectionEntry } from '../../../platform/web-page/port';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import type { Core, Reading } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import type { Letter } from '../model/mail';
import type { PageCall, PageDocument } from '../page-document';
import { written } from '../page-scripts';

/** The app in whose name a page calls. */
interface CallingApp {
  readonly id: string;
  /** As the computer lists it, or as its package remembers. */
  readonly about: () => ExtItem | null;
  /** The guard of a call. It ends with the page, its owner, and when the computer no longer has the app, even if that comes back. */
  readonly working: () => Reading;
  /** Up to six entries for the menu over selected text; they go with the document. */
  readonly setSelectionMenu: (entries: readonly SelectionEntry[]) => void;
  /** What waits for the page; it is the document's now. Settles when mail may be handed over, after 5 s at most. */
  readonly takeMail: (document: PageDocument) => Promise<readonly Letter[]>;
}

type NeighboursOfCalls = Ask<'computer' | 'direct' | 'apps' | 'appMail'>;

export function createDispatch(_core: Core, _ask: NeighboursOfCalls, _app: CallingApp): (call: PageCall, document: PageDocument) => void {
  return ({ id = 0, documentId }, document) => {
    const reply = JSON.stringify({ ok: false, code: 'not_available_on_mobile' });
    const args = [id, reply, ...(documentId === undefined ? [] : [documentId])];
    document.run(`window.__orvoMobileRespond(${args.map(written).join()})`);
  };
}
