// In the browser a site is a name of its own before the app's. Its pages are shown within the loader of public/~site, whose worker
// asks here for each file.
import { clock } from '../clock';
import { answerSite, piecesOf, type SiteRequest } from './answer';
import { beginPage, type FileAhead, forgetPage, leaveSite } from './frames.web';
import { prepareSite, takeSite } from './next-site.web';
import type { ReadSite, Sites } from './port';

/** By then the page that was asked for stands. */
const PREPARE_AFTER_MS = 3000;
const MOST_AHEAD = 262_144;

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
  // A page may post anything here, and that may take long to unpack: a loader is known by where it stands, and a way by being one.
  addEventListener('message', ({ origin, source, ports: [way] }) => {
    if (way === undefined || !open.has(origin) || (source as Window | null)?.parent !== window) return;
    way.onmessage = ({ data: request, ports: [line] }: MessageEvent<SiteRequest>) => {
      if (line === undefined) return;
      reply(open.get(origin) ?? (() => Promise.resolve(null)), request, line).catch(() => {
        line.postMessage({ status: 500, headers: {}, hasBody: false });
      });
    };
  });
};

/** Whole files that are small enough for it; what goes wrong here is seen when the page asks. */
async function fileAhead(read: ReadSite, path: string): Promise<readonly FileAhead[]> {
  try {
    const { status, headers, body } = await answerSite(read, { method: 'GET', target: path, range: undefined });
    if (body === undefined || body.length > MOST_AHEAD) return [];
    return [[path, { status, headers, bytes: await body.file.bytes(0, body.length) }]];
  } catch {
    return [];
  }
}

export const sites: Sites = {
  prepare: prepareSite,
  async open(read, [page, ...others] = []) {
    listen();
    const { origin, waiting } = takeSite();
    clock.schedule(prepareSite, PREPARE_AFTER_MS);
    open.set(origin, read);
    if (page === undefined) waiting?.frame.remove();
    else if (waiting !== undefined) {
      const files = await Promise.all([page, ...others].map((path) => fileAhead(read, path)));
      beginPage(waiting, origin + page, page, files.flat());
    }
    return {
      origin,
      media: origin,
      close() {
        // Its worker goes with it, and the name is never used again.
        if (!open.delete(origin)) return;
        if (page !== undefined) forgetPage(origin + page);
        leaveSite(origin);
      },
    };
  },
};
