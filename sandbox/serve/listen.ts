// A real port on loopback, for one peer.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { codedError } from '../../lib/coded-error';
import type { Peer } from '../wire/peer';

interface Port {
  readonly origin: string;
  /** Who answers from now on; until then callers get 503. */
  answerWith(peer: Peer): void;
  /** Ends the port and every open line. */
  close(): Promise<void>;
}

/** Opens a port; 0 takes any that is free. Fails with "port_taken", and the port as its cause. */
export async function listen(port = 0): Promise<Port> {
  let peer: Peer = () => Promise.resolve({ status: 503 });
  const server = createServer((request, response) => {
    void answer(peer, request, response);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', (cause: NodeJS.ErrnoException) => {
      reject(cause.code === 'EADDRINUSE' ? codedError('port_taken', { cause: port }) : cause);
    });
    server.listen(port, '127.0.0.1', resolve);
  });
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    answerWith(next) {
      peer = next;
    },
    close: () =>
      new Promise((resolve) => {
        server.close(() => {
          resolve();
        });
        server.closeAllConnections();
      }),
  };
}

async function answer(peer: Peer, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { method = 'GET', headers } = request;
  const asker = new AbortController();
  response.once('close', () => {
    asker.abort();
  });
  response.setHeader('access-control-allow-origin', headers.origin ?? '*');
  response.setHeader('access-control-expose-headers', 'Retry-After, Content-Range');
  if (method === 'OPTIONS') {
    response.writeHead(204, {
      'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
      'access-control-allow-headers': headers['access-control-request-headers'] ?? '',
      'access-control-max-age': '600',
    });
    response.end();
    return;
  }
  try {
    const pieces: Buffer[] = [];
    for await (const piece of request) pieces.push(piece as Buffer);
    const reply = await peer({
      method,
      url: new URL(request.url ?? '/', `http://${headers.host ?? 'localhost'}`),
      headers: Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, String(value)])),
      body: Buffer.concat(pieces),
      signal: asker.signal,
    });
    response.writeHead(reply.status, { 'cache-control': 'no-store', ...reply.headers });
    const { body = '' } = reply;
    if (typeof body === 'string' || body instanceof Uint8Array) {
      response.end(body);
      return;
    }
    response.flushHeaders();
    for await (const piece of body) {
      if (asker.signal.aborted) return;
      if (!response.write(piece)) await drained(response);
    }
    response.end();
  } catch {
    // The line broke, by a fault rule or because the asker has gone.
    response.destroy();
  }
}

const drained = (response: ServerResponse) =>
  new Promise<void>((resolve) => {
    response.once('drain', resolve);
    response.once('close', resolve);
  });
