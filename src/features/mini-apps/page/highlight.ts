// Shows the element that a link names: as soon as it can be seen, it comes into view and flashes.
const WAIT_MS = 8000;
const FLASH_MS = 2200;
const MARK = 'data-orvo-link-highlight';
const STYLE = '__orvo-link-style';

const css = `[${MARK}]{outline:5px solid var(--orvo-accent,var(--accent,#8b7cf6));outline-offset:-5px;box-shadow:inset 0 0 18px var(--orvo-accent,var(--accent,#8b7cf6));animation:orvo-link .7s 3}
@keyframes orvo-link{50%{outline-color:transparent;box-shadow:none}}
@media(prefers-reduced-motion:reduce){[${MARK}]{animation:none}}`;

type Root = Element | Document;

function isSeen(element: Element): boolean {
  return element.getClientRects().length > 0 && element.closest('[hidden],[aria-hidden="true"]') === null;
}

/** The one element that goes by this name; several are none. */
function find(root: Root, name: string): Element | undefined {
  const all = [...(root instanceof Element ? [root] : []), ...Array.from(root.querySelectorAll('[data-orvo-id]'))];
  const seen = all.filter((element) => element.getAttribute('data-orvo-id') === name && isSeen(element));
  return seen.length === 1 ? seen[0] : undefined;
}

function flash(element: Element, id: string, signal: AbortSignal): void {
  if (document.getElementById(STYLE) === null) {
    const style = document.createElement('style');
    style.id = STYLE;
    style.textContent = css;
    document.head.appendChild(style);
  }
  const isCalm = window.matchMedia('(prefers-reduced-motion: reduce)').matches;
  element.scrollIntoView({ block: 'center', inline: 'nearest', behavior: isCalm ? 'auto' : 'smooth' });
  element.setAttribute(MARK, id);
  const end = () => {
    clearTimeout(timer);
    if (element.getAttribute(MARK) === id) element.removeAttribute(MARK);
  };
  const timer = setTimeout(end, FLASH_MS);
  signal.addEventListener('abort', end);
}

/** Whether the element came in time. Ends early, without a mark, when the signal aborts. */
export function highlight(root: Root, name: string, id: string, signal: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    let frame = 0;
    const settle = (isFound: boolean) => {
      clearTimeout(timer);
      cancelAnimationFrame(frame);
      changes.disconnect();
      resolve(isFound);
    };
    const look = () => {
      frame = 0;
      const element = find(root, name);
      if (element === undefined) return;
      flash(element, id, signal);
      settle(true);
    };
    const changes = new MutationObserver(() => {
      if (frame === 0) frame = requestAnimationFrame(look);
    });
    const timer = setTimeout(settle, WAIT_MS, false);
    signal.addEventListener('abort', () => {
      settle(false);
    });
    const attributeFilter = ['data-orvo-id', 'class', 'style', 'hidden', 'aria-hidden'];
    changes.observe(root, { subtree: true, childList: true, attributes: true, attributeFilter });
    look();
  });
}
