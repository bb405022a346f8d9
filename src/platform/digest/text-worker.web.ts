// Digests large texts beside the page: turning one into bytes alone would hold it up for several frames.
import { codedError } from '../../../lib/coded-error';

/** As a text, since what a compiler makes of a function may need its surroundings. */
const source = `
const encoder = new TextEncoder();
// Taken by one text after the other, as a digest works on a copy: new room for each would cost more time than filling it.
const room = new Uint8Array(1048576);
const bytesOf = (text) =>
  text.length * 3 > room.length ? encoder.encode(text) : room.subarray(0, encoder.encodeInto(text, room).written);
onmessage = async ({ data: [id, text] }) => {
  try {
    const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', bytesOf(text)));
    postMessage([id, { digest: Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('') }]);
  } catch (error) {
    postMessage([id, { error }]);
  }
};`;

type Reply = { readonly digest: string } | { readonly error: unknown };

const waiting = new Map<number, (reply: Reply) => void>();
let worker: Worker | undefined;
let count = 0;

function start(): Worker {
  const started = new Worker(URL.createObjectURL(new Blob([source])));
  started.onmessage = ({ data: [id, reply] }: MessageEvent<readonly [number, Reply]>) => {
    waiting.get(id)?.(reply);
    waiting.delete(id);
  };
  started.onerror = (cause) => {
    // It may never have started; the next question gets a new one.
    worker = undefined;
    for (const settle of waiting.values()) settle({ error: codedError('digest_worker_failed', { cause }) });
    waiting.clear();
  };
  return started;
}

export async function digestBeside(text: string): Promise<string> {
  const reply = await new Promise<Reply>((resolve) => {
    waiting.set(++count, resolve);
    (worker ??= start()).postMessage([count, text]);
  });
  if ('error' in reply) throw reply.error;
  return reply.digest;
}
