/*
 * Serves a small site from memory and states what its page should find out. `readMadeUpSite` hands
 * out files by path, and the script under `/main.js` tries imports, ranges, refusals and
 * permissions, then leaves its findings in `globalThis.result`. `expectedOfSite` lists the same
 * findings in the same order, so a change to one list needs the same change in the other.
 */
import type { Served } from '../../src/platform/sites/port';

const text = (content: string, mime?: string): Served => {
  // Sizes and ranges count bytes, not characters: `模块` is two characters but six bytes in UTF-8.
  const bytes = new TextEncoder().encode(content);
  return {
    size: bytes.length,
    ...(mime !== undefined && { mime }),
    bytes: (from, length) => Promise.resolve(bytes.subarray(from, from + length)),
  };
};

/** Tries what pages need, and what they must not get; `?other` names a site beside it. */
const main = `
import { word } from './lib/word.js';
const { n } = await (await fetch('data.json?x=1')).json();
const part = await fetch('/long', { headers: { range: 'bytes=299999-300001' } });
const whole = await (await fetch('/long')).arrayBuffer();
const other = new URLSearchParams(location.search).get('other');
const statusOf = (address) => fetch(address).then(({ status }) => status, () => 'refused');
globalThis.result = [
  word + n,
  [part.status, part.headers.get('content-range'), [...new Uint8Array(await part.arrayBuffer())]],
  [whole.byteLength, new Uint8Array(whole)[599999]],
  await statusOf('/nothing'), await statusOf('/..%2f..%2findex.html'), (await statusOf(other + '/data.json')) === 200 ? 'reads its neighbour' : 'alone',
  await fetch('/data.json', { method: 'POST' }).then(({ status }) => status),
  document.featurePolicy.allowsFeature('microphone'),
  // With one it would say itself what it may.
  await navigator.serviceWorker.register('/worker.js').then(() => 'has a worker', () => 'has none'),
  location.hash,
];`;

/**
 * The byte at position p of `/long` is p % 251, so a slice shows where it was taken: positions
 * 299999 to 300001 hold 54, 55 and 56, and the last byte is 109.
 */
const LONG = 600_000;
const files: Readonly<Record<string, Served>> = {
  '/index.html': text('<!doctype html><script type="module" src="./main.js"></script>', 'text/html'),
  '/main.js': text(main, 'text/javascript'),
  '/lib/word.js': text(`export const word = '模块'`, 'text/javascript'),
  '/worker.js': text('', 'text/javascript'),
  '/data.json': text('{"n":7}'),
  '/long': { size: LONG, bytes: (from, length) => Promise.resolve(Uint8Array.from({ length }, (_, at) => (from + at) % 251)) },
};
export const readMadeUpSite = (path: string): Promise<Served | null> => Promise.resolve(files[path] ?? null);

export const expectedOfSite = [
  '模块7',
  [206, `bytes 299999-300001/${LONG}`, [299_999 % 251, 300_000 % 251, 300_001 % 251]],
  [LONG, (LONG - 1) % 251],
  404,
  404,
  'alone',
  405,
  false,
  'has none',
  '#/notes',
];
