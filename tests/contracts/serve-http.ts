import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';

/** Sends an event in pieces that split its characters, and keeps the stream open. */
async function sendEvents(response: ServerResponse): Promise<void> {
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  const bytes = Buffer.from('data: 你好 😀\n\nda');
  for (const byte of bytes) {
    response.write(Buffer.of(byte));
    await pause(2);
  }
}

/** A server with the good and bad manners that HTTP has to cope with, for pages of every origin. */
export async function serveHttp(): Promise<{ readonly url: string; readonly stop: () => void }> {
  const server = createServer((request, response) => {
    response.setHeader('access-control-allow-origin', '*');
    response.setHeader('access-control-allow-methods', '*');
    response.setHeader('access-control-allow-headers', '*');
    response.setHeader('access-control-expose-headers', '*');
    const { method = '', url = '', headers } = request;
    if (method === 'OPTIONS') response.end();
    else if (url === '/echo') {
      response.writeHead(418, { 'x-seen': `${method} ${headers['content-type'] ?? ''}` });
      request.pipe(response);
    } else if (url === '/packed') response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync('packed '.repeat(1000)));
    else if (url === '/cut') {
      response.writeHead(200, { 'content-length': '1000' });
      response.write('only this');
      setTimeout(() => response.destroy(), 20);
    } else if (url === '/redirect') response.writeHead(302, { location: '/target' }).end();
    else if (url === '/target') response.end('arrived');
    else if (url === '/events') void sendEvents(response);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    stop() {
      server.closeAllConnections();
      server.close();
    },
  };
}
