// An app that is left goes on, and the browser takes its page for seen. The phone knows better, and the page learns it by the web's own
// means: then it keeps what is not kept yet, and its music rests.

/** The page may hear that it is left only after the browser has gone back. */
const MOMENT_MS = 1000;

let isBehind = false;
/** Where the page was before the browser went back. */
let before: { readonly address: string; readonly state: unknown; readonly at: number } | undefined;

// Before it is watched.
const { history } = window;
const replaceEntry = history.replaceState.bind(history);

/**
 * In a browser the way out of the app leads back through all steps that its page has taken by itself. They are not meant: its user finds it
 * where it was left.
 */
function stay(): void {
  if (!isBehind || before === undefined || Date.now() - before.at > MOMENT_MS) return;
  const { address, state } = before;
  before = undefined;
  const oldURL = location.href;
  replaceEntry(state, '', address);
  window.dispatchEvent(new PopStateEvent('popstate', { state }));
  window.dispatchEvent(new HashChangeEvent('hashchange', { oldURL, newURL: address }));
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
      if (isBehind === !isSeen) return;
      isBehind = !isSeen;
      stay();
      document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
    },
  });
  (window as Partial<Window>).navigation?.addEventListener('navigate', ({ navigationType }) => {
    if (navigationType === 'traverse') before = { address: location.href, state: history.state, at: Date.now() };
    if (navigationType === 'push') before = undefined;
  });
  window.addEventListener('popstate', stay);
}
