// In the browser a site is a name of its own before the app's. Its pages are shown within the loader of public/~site, whose worker
// asks here for each file.
import { clock } from '../clock';
import { answerSite, piecesOf, type SiteRequest } from './answer';
import type { ReadSite, Sites } from './port';
import { visitLoader } from './visit-loader.web';

/** By then the page that was asked for stands. */
const PREPARE_AFTER_MS = 3000;

const open = new Map<string, ReadSite>();

async function reply(read: ReadSite, request: SiteRequest, line: MessagePort): Promise<void> {
  const { status, headers, body } = await answerSite(read, request);
  const pieces = body === undefined ? undefined : piecesOf(body);
  line.onmessage = ({ data }) => {
    if (data === 'more' && pieces !== undefined)
      pieces.next().then(
        ({ value = null }) => {
          line.postMessage(value);
        },
        () => {
          line.postMessage('failed');
        },
      );
    else line.close();
  };
  line.postMessage({ status, headers, hasBody: pieces !== undefined });
}

let isListening = false;
const listen = () => {
  if (isListening) return;
  isListening = true;
  addEventListener('message', ({ data, origin, ports: [way] }: MessageEvent<{ readonly site?: unknown } | null>) => {
    const read = open.get(origin);
    if (read === undefined || way === undefined || data?.site !== 'way') return;
    way.onmessage = ({ data: request, ports: [line] }: MessageEvent<SiteRequest>) => {
      if (line === undefined) return;
      reply(open.get(origin) ?? (() => Promise.resolve(null)), request, line).catch(() => {
        line.postMessage({ status: 500, headers: {}, hasBody: false });
      });
    };
  });
};

const newOrigin = () => `${location.protocol}//${crypto.randomUUID().replaceAll('-', '')}.${location.host}`;

/** A worker takes longer to begin than a page to load, so the next site has its own before anybody asks for it. */
let spare: string | undefined;
const SPARE_KEY = 'orvo-spare-site';

/** What is not used serves the next visit: some browsers keep its worker. */
function prepare(): void {
  if (spare !== undefined) return;
  spare = localStorage.getItem(SPARE_KEY) ?? newOrigin();
  localStorage.removeItem(SPARE_KEY);
  visitLoader(spare, 'prepare');
}
addEventListener('pagehide', () => {
  if (spare !== undefined) localStorage.setItem(SPARE_KEY, spare);
  spare = undefined;
});

export const sites: Sites = {
  prepare,
  open(read) {
    listen();
    const origin = spare ?? newOrigin();
    spare = undefined;
    clock.schedule(prepare, PREPARE_AFTER_MS);
    open.set(origin, read);
    return Promise.resolve({
      origin,
      media: origin,
      close() {
        // Its worker goes with it, and the name is never used again.
        if (open.delete(origin)) visitLoader(origin, 'leave');
      },
    });
  },
};
