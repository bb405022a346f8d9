import type { ReactNode } from 'react';

/** The page as it stands there. */
export interface WebPageControl {
  /** Runs in the page itself and nowhere else: where another site has taken its place, nothing happens. */
  run(script: string): void;
}

/** An entry of the menu over selected text. */
export interface SelectionEntry {
  readonly key: string;
  readonly label: string;
}

interface WebPageProps {
  /** The page's own site (`platform/sites`): nobody else is heard, and it can go nowhere else. */
  readonly origin: string;
  /** Where the page lies there. */
  readonly path: string;
  /** What a screen reader calls the place where it stands. */
  readonly name: string;
  /** Whether its user sees it. */
  readonly isInFront: boolean;
  /** The user has asked for it to play: it may begin by itself. */
  readonly plays?: boolean;
  /** These stand in the place of the system's own; with none the system's stay. */
  readonly selectionMenu: readonly SelectionEntry[];
  /** Null when it goes. The system may end a page at any time: then it is loaded anew, and this is told again. */
  readonly onPage: (page: WebPageControl | null) => void;
  /** What the page posts. On old phones frames of other sites are heard, too, so whoever speaks has to prove itself. */
  readonly onMessage: (text: string) => void;
  /** The key of an entry, and the plain text that was selected. The selection itself is gone by now. */
  readonly onSelectionEntry: (key: string, text: string) => void;
  /** It could not be loaded; or it has gone, since it posted so much that nothing else had its turn ("page_flood") or kept crashing. */
  readonly onFailure: (code: number | undefined, description: string) => void;
}

export type WebPage = (props: WebPageProps) => ReactNode;
