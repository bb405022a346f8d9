// In the browser a site is a name of its own before the app's. Its pages are shown within the loader of public/~site, whose worker
// asks here for each file.
import { answerSite, piecesOf, type SiteRequest } from './answer';
import type { ReadSite, Sites } from './port';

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

export const sites: Sites = {
  open(read) {
    listen();
    const { protocol, host } = location;
    const origin = `${protocol}//${crypto.randomUUID().replaceAll('-', '')}.${host}`;
    open.set(origin, read);
    return Promise.resolve({ origin, media: origin, close: () => void open.delete(origin) });
  },
};
