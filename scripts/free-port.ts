import { randomInt } from 'node:crypto';
import { connect } from 'node:net';

export const isTaken = (port: number) =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, 'localhost');
    socket.once('connect', () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => {
      resolve(false);
    });
  });

/** A port for somebody who opens it later. Systems lend those above 32,767 to outgoing connections, so one of them could be gone by then. */
export async function freePort(): Promise<number> {
  const port = randomInt(11_000, 32_000);
  return (await isTaken(port)) ? freePort() : port;
}
