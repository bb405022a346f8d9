// What is seen of an open mini app. The first that holds counts.

/** Whether the user may open the app. */
export type AppAccessState =
  | { readonly status: 'asking' }
  | { readonly status: 'allowed'; readonly visibility: 'public' | 'private' }
  | { readonly status: 'refused'; readonly why: string };

export interface AppKnown {
  /** The computer has no such app, or no page of it for phones. */
  readonly isGone: boolean;
  readonly access: AppAccessState;
  readonly hasPage: boolean;
  /** Why there is no page: for its user, and for whoever looks into it. */
  readonly failure: { readonly text: string; readonly message: string } | null;
}

type AppScreen = 'gone' | 'nothing' | 'access' | 'waiting' | 'page' | 'covered page' | 'failure';

export function appScreen({ isGone, access, hasPage, failure }: AppKnown, isInFront: boolean, isConnected: boolean): AppScreen {
  const { status } = access;
  if (isGone) return isInFront ? 'gone' : 'nothing';
  if (!isInFront && status !== 'allowed') return 'nothing';
  if (status === 'refused' || (status === 'asking' && !hasPage)) return 'access';
  if (hasPage) return status === 'asking' ? 'covered page' : 'page';
  return failure === null || !isConnected ? 'waiting' : 'failure';
}
