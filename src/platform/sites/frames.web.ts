// The frames that show sites. Each holds the loader of public/~site, and in it the page.
import { clock } from '../clock';

/** What is not here would let a page take the whole app away, or open others beside it. */
const ALLOWED = 'allow-scripts allow-same-origin allow-forms allow-downloads';

const filling = 'border: 0; width: 100%; height: 100%';

/** `task` is "#" and the path of a page, or what else the loader is to do. */
function createFrame(origin: string, task: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', ALLOWED);
  // Nothing that a page stores by the web's own means outlives this visit. Else it could leave cookies for the app's name, too, and
  // with many of them no server would answer the app again.
  frame.setAttribute('credentialless', '');
  frame.style.cssText = filling;
  frame.src = `${origin}/~site/index.html${task}`;
  return frame;
}

const MOST_MS = 5000;

/**
 * Has a loader work beneath everything else, where nobody sees it or gets to it. Calls `done` afterwards, with the line to a loader that
 * waits, or when it has said nothing for too long.
 */
export function workUnseen(origin: string, task: string, done: (frame: HTMLIFrameElement, line?: MessagePort) => void): void {
  const frame = createFrame(origin, task);
  const hear = ({ source, ports: [line] }: MessageEvent) => {
    if (source === frame.contentWindow) end(line);
  };
  const end = (line?: MessagePort) => {
    stop();
    removeEventListener('message', hear);
    done(frame, line);
  };
  const stop = clock.schedule(end, MOST_MS);
  addEventListener('message', hear);
  frame.inert = true;
  // A page draws itself only where it has room: then it is there as soon as it is shown.
  frame.style.cssText = `${filling}; position: fixed; inset: 0; z-index: -1`;
  document.body.append(frame);
}

/** Ends the worker of a site. */
export function leaveSite(origin: string): void {
  workUnseen(origin, '?leave', (frame) => {
    frame.remove();
  });
}

/** One that waits for its page, and the line to its loader. */
export interface WaitingFrame {
  readonly frame: HTMLIFrameElement;
  readonly line: MessagePort;
}

/** Pages that load while the app still draws what is around them. */
const begun = new Map<string, WaitingFrame>();

/** A file that a page's worker has before the page asks for it. */
export type FileAhead = readonly [path: string, reply: { readonly status: number; readonly headers: object; readonly bytes: Uint8Array }];

export function beginPage(waiting: WaitingFrame, address: string, path: string, files: readonly FileAhead[]): void {
  waiting.line.postMessage({ path, files });
  begun.set(address, waiting);
  // Its app may have been refused or removed meanwhile. One that is shown later begins anew.
  clock.schedule(() => {
    forgetPage(address);
  }, MOST_MS);
}

export function forgetPage(address: string): void {
  begun.get(address)?.frame.remove();
  begun.delete(address);
}

/** Shows the page in `place`, where it goes on if it has begun already: then it has these permits to speak, else its loader asks for them. */
export function showPage(place: HTMLElement, origin: string, path: string, allow: string, permits: readonly string[]): HTMLIFrameElement {
  const ready = begun.get(origin + path);
  begun.delete(origin + path);
  if (ready !== undefined) {
    place.moveBefore(ready.frame, null);
    ready.frame.inert = false;
    ready.frame.style.cssText = filling;
    ready.line.postMessage(permits);
    return ready.frame;
  }
  const frame = createFrame(origin, `#${path}`);
  frame.allow = allow;
  place.append(frame);
  return frame;
}
