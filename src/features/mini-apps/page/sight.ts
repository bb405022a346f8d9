// An app that is left goes on, and the browser takes its page for seen. The phone knows better, and the page learns it by the web's own
// means: then it keeps what is not kept yet, and its music rests.

let isBehind = false;
/** The page has nowhere to go back to, so its app is left. */
let isLeaving = false;
/** Where the page was before the browser went back since then. */
let before: { readonly address: string; readonly state: unknown } | undefined;

// Before it is watched.
const { history } = window;
const replaceEntry = history.replaceState.bind(history);

/**
 * In a browser the way out of the app leads back through all steps that its page has taken by itself. They are not meant: its user finds it
 * where it was left. The page may hear that it is behind before that or after it.
 */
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

export function startSight(): void {
  const { prototype } = Document;
  const isAway = Object.getOwnPropertyDescriptor(prototype, 'hidden')?.get;
  const isHidden = () => isBehind || isAway?.call(document) === true;
  Object.defineProperties(document, {
    hidden: { configurable: true, get: isHidden },
    visibilityState: { configurable: true, get: () => (isHidden() ? 'hidden' : 'visible') },
  });
  Object.assign(window, {
    __orvoSeen(isSeen: boolean) {
      if (isSeen) isLeaving = false;
      if (isBehind === !isSeen) return;
      isBehind = !isSeen;
      stay();
      document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
    },
  });
  (window as Partial<Window>).navigation?.addEventListener('navigate', ({ navigationType }) => {
    if (navigationType === 'traverse' && isLeaving) before = { address: location.href, state: history.state };
  });
  window.addEventListener('popstate', stay);
}
