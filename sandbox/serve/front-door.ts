// The address of the app while it is developed: one door for its development server and the sandbox, with the headers that the
// built app is served with.
import { createServer, request as ask, type IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { codedError } from '../../lib/coded-error';
import { readHeaderRules } from './header-rules';

interface FrontDoorOptions {
  readonly port: number;
  /** The ports of those behind it. */
  readonly developmentServer: number;
  readonly sandbox: number;
  /** The folder with the app's `_headers`. */
  readonly folder: string;
}

const ofSandbox = /^\/(settings\.js|sandbox)(\/|\?|$)/;

export async function openFrontDoor({ port, developmentServer, sandbox, folder }: FrontDoorOptions): Promise<void> {
  const rules = await readHeaderRules(folder);
  const forward = ({ method, url = '/', headers }: IncomingMessage) =>
    ask({ host: '127.0.0.1', port: ofSandbox.test(url) ? sandbox : developmentServer, method, path: url, headers });

  const server = createServer((request, response) => {
    const { url = '/' } = request;
    const added = ofSandbox.test(url) ? {} : rules(url.replace(/\?.*/s, ''));
    const further = forward(request);
    further.once('response', (reply) => {
      response.writeHead(reply.statusCode ?? 502, { ...reply.headers, ...added });
      reply.pipe(response);
    });
    further.once('error', () => {
      response.destroy();
    });
    response.once('close', () => {
      further.destroy();
    });
    request.pipe(further);
  });

  // By these lines the page hears of changed files.
  server.on('upgrade', (request, phone: Duplex, begun: Buffer) => {
    const further = forward(request);
    const end = () => {
      phone.destroy();
      further.destroy();
    };
    phone.once('error', end);
    further.once('error', end);
    further.once('response', end);
    further.once('upgrade', ({ rawHeaders }: IncomingMessage, line: Duplex, first: Buffer) => {
      const headers = rawHeaders.map((text, at) => text + (at % 2 === 0 ? ': ' : '\r\n')).join('');
      phone.write(`HTTP/1.1 101 Switching Protocols\r\n${headers}\r\n`);
      phone.write(first);
      line.write(begun);
      line.once('error', end);
      phone.pipe(line).pipe(phone);
    });
    further.end();
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', (cause) => {
      reject(codedError('port_taken', { cause }));
    });
    server.listen(port, '127.0.0.1', resolve);
  });
}
