import type { historyTexts } from './texts';

/** How the user looks at the history. Kept while the drawer is closed. */
export interface HistoryView {
  readonly tab: (typeof historyTexts.tabs)[number]['value'];
  readonly view: 'workspaces' | 'all';
  readonly search: string;
  /** Keys of the workspaces that show all their sessions. */
  readonly expandedGroups: ReadonlySet<string>;
  /** Whether workspaces that rested for long are listed, too. */
  readonly showsEarlier: boolean;
}

export const firstView: HistoryView = { tab: 'work', view: 'workspaces', search: '', expandedGroups: new Set(), showsEarlier: false };

export type ChangeView = (change: Partial<HistoryView>) => void;
