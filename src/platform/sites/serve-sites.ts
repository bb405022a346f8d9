// The small server inside the app: HTTP over whatever sockets the platform has, for this device alone.
//
// A name under "localhost" leads to ::1 first, so the port is taken there too: another program that listened there would answer as
// our page. What somebody finds who only knows the port is nothing: each site has a name that nobody can guess.
import type { Clock } from '../../../lib/clock';
import { answerSite, piecesOf, type SiteAnswer } from './answer';
import type { ReadSite, Sites } from './port';

interface SiteSocket {
  on(event: 'data', listener: (data: Uint8Array | string) => void): unknown;
  on(event: 'error' | 'close', listener: () => void): unknown;
  write(data: Uint8Array | string, encoding: undefined, done: (error?: Error | null) => void): unknown;
  end(): unknown;
  destroy(): unknown;
}

export interface SiteServer {
  on(event: 'error', listener: (error: Error) => void): unknown;
  listen(options: { readonly port: number; readonly host: string }, done: () => void): unknown;
  address(): unknown;
  close(): unknown;
}

interface SiteServerDeps {
  readonly clock: Pick<Clock, 'schedule'>;
  readonly createServer: (onConnection: (socket: SiteSocket) => void) => SiteServer;
  /** 32 letters and digits that nobody can guess. */
  readonly newName: () => string;
}

const MAX_CONNECTIONS = 32;
const MAX_HEAD = 16_384;
const HEAD_MS = 5000;
const TRIES = 20;

const phrases: Readonly<Record<number, string>> = { 200: 'OK', 206: 'Partial Content', 404: 'Not Found' };

const listenOn = (server: SiteServer, host: string, port: number) =>
  new Promise<number>((resolve, reject) => {
    server.on('error', reject);
    server.listen({ port, host }, () => {
      resolve((server.address() as { readonly port: number }).port);
    });
  });

const nothing: ReadSite = () => Promise.resolve(null);

const isTaken = (error: unknown) => /EADDRINUSE|in use/i.test(String(error));

export function createSites({ clock, createServer, newName }: SiteServerDeps): Sites {
  const sites = new Map<string, ReadSite>();
  let connections = 0;

  const answer = async (head: string): Promise<SiteAnswer> => {
    const [first = '', ...lines] = head.split('\r\n');
    const [method = '', target = ''] = first.split(' ');
    const fields = new Map(lines.map((line) => [line.slice(0, line.indexOf(':')).toLowerCase(), line.slice(line.indexOf(':') + 1).trim()]));
    const [name = ''] = (fields.get('host') ?? '').split('.localhost:');
    const range = fields.get('range');
    // A worker of the page's own would answer it in our place, and leave out what every answer says of the page's rights.
    if (fields.has('service-worker')) return answerSite(nothing, { method, target, range });
    const named = sites.get(name);
    if (named !== undefined) return answerSite(named, { method, target, range });
    // The phone's own players ask by number, and name the site in the path.
    const [, inPath = '', rest = ''] = /^\/([^/?]+)(\/.*)$/.exec(target) ?? [];
    return answerSite(sites.get(inPath) ?? nothing, { method, target: rest === '' ? '/' : rest, range });
  };

  const talk = (socket: SiteSocket) => {
    let head = '';
    let isOpen = true;
    const end = () => {
      if (!isOpen) return;
      isOpen = false;
      connections--;
      stopWaiting();
    };
    const stopWaiting = clock.schedule(() => socket.destroy(), HEAD_MS);
    connections++;
    socket.on('close', end);
    socket.on('error', () => {
      end();
      socket.destroy();
    });
    if (connections > MAX_CONNECTIONS) {
      socket.destroy();
      return;
    }
    const write = (data: Uint8Array | string) =>
      new Promise<void>((resolve, reject) => {
        socket.write(data, undefined, (error) => {
          if (error === undefined || error === null) resolve();
          else reject(error);
        });
      });
    const reply = async () => {
      const { status, headers, body } = await answer(head.slice(0, head.indexOf('\r\n\r\n')));
      const lines = Object.entries({ ...headers, connection: 'close' }).map(([name, value]) => `${name}: ${value}\r\n`);
      await write(`HTTP/1.1 ${status} ${phrases[status] ?? 'Refused'}\r\n${lines.join('')}\r\n`);
      if (body !== undefined)
        for await (const piece of piecesOf(body)) {
          if (!isOpen) return;
          await write(piece);
        }
      socket.end();
    };
    let isAsked = false;
    socket.on('data', (data) => {
      // One request a connection; what comes after its head is nobody's.
      if (isAsked) return;
      head += typeof data === 'string' ? data : String.fromCharCode(...data.subarray(0, MAX_HEAD + 1));
      if (head.includes('\r\n\r\n')) {
        isAsked = true;
        stopWaiting();
        reply().catch(() => socket.destroy());
      } else if (head.length > MAX_HEAD) socket.destroy();
    });
  };

  const listen = async (): Promise<number> => {
    for (let attempt = 1; ; attempt++) {
      const server = createServer(talk);
      const port = await listenOn(server, '127.0.0.1', 0);
      const twin = createServer(talk);
      try {
        await listenOn(twin, '::1', port);
        return port;
      } catch (error) {
        // A device without the newer addresses has nobody who could listen there.
        if (!isTaken(error)) return port;
        server.close();
        if (attempt === TRIES) throw error;
      }
    }
  };

  let port: Promise<number> | undefined;
  return {
    // It is there in a moment, and a port that nobody needs stays closed.
    prepare: () => undefined,
    async open(read) {
      port ??= listen().catch((error: unknown) => {
        port = undefined;
        throw error;
      });
      const at = await port;
      const name = newName();
      sites.set(name, read);
      return {
        origin: `http://${name}.localhost:${at}`,
        media: `http://127.0.0.1:${at}/${name}`,
        close: () => void sites.delete(name),
      };
    },
  };
}
