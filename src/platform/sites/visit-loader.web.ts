import { clock } from '../clock';

export const loaderOf = (origin: string): string => `${origin}/~site/index.html`;

/**
 * Nothing that a page stores by the web's own means outlives this visit. Else it could leave cookies for the app's name, too, and with
 * many of them no server would answer the app again.
 */
export const ownStores = { credentialless: '' };

const MOST_MS = 5000;

/** Has a site's loader do something beside showing a page: to get its worker ready, or to end it. Nobody sees it. */
export function visitLoader(origin: string, errand: 'prepare' | 'leave'): void {
  const frame = document.createElement('iframe');
  const stop = clock.schedule(end, MOST_MS);
  function end() {
    stop();
    removeEventListener('message', hear);
    frame.remove();
  }
  function hear({ source }: MessageEvent) {
    if (source === frame.contentWindow) end();
  }
  addEventListener('message', hear);
  frame.hidden = true;
  for (const [name, value] of Object.entries(ownStores)) frame.setAttribute(name, value);
  frame.src = `${loaderOf(origin)}?${errand}`;
  document.body.append(frame);
}
