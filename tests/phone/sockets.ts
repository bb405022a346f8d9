// The phone's own sockets, for the small server in the app: it listens, and real connections come.
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net';

interface ListenOptions {
  readonly port: number;
  readonly host: string;
}

/** Connections get numbers of their own, far from those that the script gives its servers. */
const FIRST_CONNECTION = 5000;

export function createSockets(tell: (event: string, details: object) => void) {
  const servers = new Map<number, Server>();
  const connections = new Map<number, Socket>();
  let last = FIRST_CONNECTION;

  const accept = (server: number, socket: Socket) => {
    const id = ++last;
    connections.set(id, socket);
    const { localAddress, localPort, remoteAddress, remotePort, remoteFamily } = socket;
    tell('connection', { id: server, info: { id, connection: { localAddress, localPort, remoteAddress, remotePort, remoteFamily } } });
    socket.on('data', (bytes) => {
      tell('data', { id, data: bytes.toString('base64') });
    });
    socket.on('end', () => {
      tell('end', { id });
    });
    socket.on('error', ({ message }) => {
      tell('error', { id, error: message });
    });
    socket.on('close', (hadError) => {
      connections.delete(id);
      tell('close', { id, hadError });
    });
  };
  /** Both ways of ending drop what was not written yet. */
  const destroy = (id: number) => {
    connections.get(id)?.destroy();
  };

  return {
    module: {
      listen(id: number, { port, host }: ListenOptions) {
        const server = createServer((socket) => {
          accept(id, socket);
        });
        servers.set(id, server);
        server.on('error', ({ message }) => {
          tell('error', { id, error: message });
        });
        server.listen(port, host, () => {
          const { address, port: localPort, family } = server.address() as AddressInfo;
          tell('listening', { id, connection: { localAddress: address, localPort, localFamily: family } });
        });
      },
      write(id: number, data: string, msgId: number) {
        connections.get(id)?.write(Buffer.from(data, 'base64'), (error) => {
          tell('written', { id, msgId, err: error?.message ?? null });
        });
      },
      end: destroy,
      destroy,
      close(id: number) {
        servers.get(id)?.close();
        servers.delete(id);
      },
      setNoDelay: (id: number, on: boolean) => void connections.get(id)?.setNoDelay(on),
      pause: (id: number) => void connections.get(id)?.pause(),
      resume: (id: number) => void connections.get(id)?.resume(),
    },
    end() {
      for (const server of servers.values()) server.close();
      for (const socket of connections.values()) socket.destroy();
    },
  };
}
