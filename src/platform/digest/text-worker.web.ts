// Digests large texts beside the page: turning one into bytes alone would hold it up for several frames. Stored texts are read
// by the worker itself and never cross to the page.
import { codedError } from '../../../lib/coded-error';

interface TextDigest {
  readonly digest: string;
  /** Its length in UTF-8. */
  readonly bytes: number;
  /** Its first characters, as many as were asked for. */
  readonly start: string;
}

interface Question {
  readonly text?: string;
  /** The database and the key under which the text lies. */
  readonly place?: readonly [database: string, key: string];
  readonly startLength?: number;
}

/** As a text, since what a compiler makes of a function may need its surroundings. It never creates a database that is missing. */
const source = `
const encoder = new TextEncoder();
// Taken by one text after the other, as a digest works on a copy: new room for each would cost more time than filling it.
const room = new Uint8Array(1048576);
const bytesOf = (text) =>
  text.length * 3 > room.length ? encoder.encode(text) : room.subarray(0, encoder.encodeInto(text, room).written);
const opened = new Map();
const settled = (request) => new Promise((resolve, reject) => {
  request.onsuccess = () => resolve(request.result);
  request.onerror = () => reject(request.error);
});
const open = async (name) => {
  const request = indexedDB.open(name);
  request.onupgradeneeded = () => request.transaction.abort();
  const database = await settled(request);
  database.onclose = () => opened.delete(name);
  return database;
};
const read = async ([name, key]) => {
  if (!opened.has(name)) opened.set(name, open(name));
  try {
    return await settled((await opened.get(name)).transaction('texts').objectStore('texts').get(key));
  } catch (error) {
    opened.delete(name);
    throw error;
  }
};
onmessage = async ({ data: [id, { text, place, startLength = 0 }] }) => {
  try {
    const value = place ? await read(place) : text;
    if (value === undefined) return postMessage([id, { answer: null }]);
    const bytes = bytesOf(value);
    const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
    const digest = Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('');
    postMessage([id, { answer: { digest, bytes: bytes.length, start: value.slice(0, startLength) } }]);
  } catch (error) {
    postMessage([id, { error }]);
  }
};`;

type Reply = { readonly answer: TextDigest | null } | { readonly error: unknown };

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

/** Null when nothing lies at the place. */
export async function digestBeside(question: Question): Promise<TextDigest | null> {
  const reply = await new Promise<Reply>((resolve) => {
    waiting.set(++count, resolve);
    (worker ??= start()).postMessage([count, question]);
  });
  if ('error' in reply) throw reply.error;
  return reply.answer;
}
