// The next site is made ready before anybody asks for it: its worker takes longer to begin than a page to load. Where the browser can move
// a frame without reloading it, the frame is kept, too: then a tap only has to name the page.
import { type WaitingFrame, workUnseen } from './frames.web';

interface NextSite {
  readonly origin: string;
  /** Its worker is awake. */
  readonly waiting?: WaitingFrame;
}

const canMove = 'moveBefore' in Element.prototype;
/** To be changed whenever app, loader and worker speak differently: what the browser has kept under an old name would not understand. */
const KEY = 'orvo-next-site-2';

let next: NextSite | undefined;

const newOrigin = () => `${location.protocol}//${crypto.randomUUID().replaceAll('-', '')}.${location.host}`;

export function prepareSite(): void {
  if (next !== undefined || document.hidden) return;
  const origin = localStorage.getItem(KEY) ?? newOrigin();
  localStorage.removeItem(KEY);
  const own: NextSite = { origin };
  next = own;
  workUnseen(origin, '?wait', (frame, line) => {
    // The page may have been in the background meanwhile: then the same name is being made ready once more.
    const isWanted = next === own;
    if (isWanted && line !== undefined && canMove) {
      next = { origin, waiting: { frame, line } };
      return;
    }
    frame.remove();
    // It has said nothing, perhaps for want of a network: the next time it is tried anew.
    if (isWanted && line === undefined) next = undefined;
  });
}

export function takeSite(): NextSite {
  const taken = next ?? { origin: newOrigin() };
  next = undefined;
  return taken;
}

// In the background nothing waits. What was not used serves the next visit: some browsers keep its worker.
document.addEventListener('visibilitychange', () => {
  if (next === undefined || !document.hidden) return;
  localStorage.setItem(KEY, next.origin);
  next.waiting?.frame.remove();
  next = undefined;
});
