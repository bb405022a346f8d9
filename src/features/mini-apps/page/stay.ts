// In a browser the way out of the app leads back through all steps that its page has taken by itself. They are not meant: its user finds
// the page where it was left.

let isBehind = false;
/** The page has nowhere to go back to, so its app is left. */
let isLeaving = false;
/** Where the page was before the browser went back since then. */
let before: { readonly address: string; readonly state: unknown } | undefined;

// Before it is watched.
const { history } = window;
const replaceEntry = history.replaceState.bind(history);

/** The page may hear that it is behind before the browser goes back or after it. */
function stay(): void {
  if (!isBehind || before === undefined) return;
  const { address, state } = before;
  before = undefined;
  const oldURL = location.href;
  replaceEntry(state, '', address);
  window.dispatchEvent(new PopStateEvent('popstate', { state }));
  window.dispatchEvent(new HashChangeEvent('hashchange', { oldURL, newURL: address }));
}

export function noteLeaving(): void {
  isLeaving = true;
}

export function noteSight(isSeen: boolean): void {
  isBehind = !isSeen;
  if (isSeen) isLeaving = false;
  stay();
}

export function startStaying(): void {
  (window as Partial<Window>).navigation?.addEventListener('navigate', ({ navigationType }) => {
    if (navigationType === 'traverse' && isLeaving) before = { address: location.href, state: history.state };
  });
  window.addEventListener('popstate', stay);
}
