// A mini app's package as computers hand it out: an archive, its digest and what is in it.
import { strToU8, zipSync } from 'fflate';
import { createSeededRandom } from '../../lib/random';
import { digestOf } from '../digest';
import { pictureOf } from '../engine/pictures';
import type { MiniApp } from './shelf';

/**
 * Both hashes hold the same digest, taken over the archive's bytes and not over the files in it.
 */
interface Package {
  readonly sha256: string;
  readonly contentHash: string;
  readonly zipBase64: string;
  readonly files: readonly string[];
  readonly version: string;
}

/**
 * Name, colour and page text go in as they stand, so the shelf's texts have to be valid HTML
 * already. The archive built by packageOf holds no boot.js, although the page loads it before its
 * body.
 */
export const indexOf = ({ name, colour, page }: MiniApp, version: string) =>
  `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><title>${name}</title>` +
  `<style>:root{color-scheme:light dark}body{font:17px/1.6 system-ui;margin:0;padding:24px;max-width:560px;background:var(--orvo-bg-base);color:var(--orvo-text)}h1{color:${colour};font-size:26px}a{color:var(--orvo-accent-bright)}button{font:inherit;min-height:48px;padding:0 24px;border:0;border-radius:24px;background:${colour};color:#fff}</style>` +
  `<script src="boot.js"></script><h1>${name}</h1>${page(version)}</html>`;

/** Bytes that no archive makes smaller. */
function ballast(size: number): Uint8Array {
  // The size is the seed too, so two apps with equally large ballast get the same bytes.
  const random = createSeededRandom(size);
  return Uint8Array.from({ length: size }, () => random() * 256);
}

/**
 * Keeps packages for the life of the process, because zipping and encoding many mebibytes for
 * every request would be slow.
 */
const made = new Map<string, Package>();

export function packageOf(app: MiniApp, version: string): Package {
  const key = `${app.id} ${version}`;
  const known = made.get(key);
  if (known !== undefined) return known;
  const files = {
    'index.html': strToU8(indexOf(app, version)),
    ...(app.ballast === undefined ? {} : { 'data/ballast.bin': ballast(app.ballast) }),
  };
  // A zip records file times, so without the fixed one the digest would change from run to run.
  // Ballast is stored at level 0, since deflating it would cost time and gain nothing; an app
  // without it gets level 6.
  const bytes = zipSync(files, { mtime: new Date(2026, 0, 1), level: app.ballast === undefined ? 6 : 0 });
  const sha256 = digestOf(bytes);
  const zipBase64 = Buffer.from(bytes).toString('base64');
  const entry = { sha256, contentHash: sha256, zipBase64, files: Object.keys(files), version };
  made.set(key, entry);
  return entry;
}

/** Undefined for an app without one. */
export function iconOf({ colour, sign, icon, id }: MiniApp): { readonly contentType: string; readonly bytes: Uint8Array } | undefined {
  // An app that leaves icon unset falls through to the plain SVG, and "xml" takes the same path
  // with a prolog and extra attributes added.
  if (icon === 'none') return undefined;
  if (icon === 'png') return { contentType: 'image/png', bytes: pictureOf(id).file.bytes };
  const head = icon === 'xml' ? '<?xml version="1.0" encoding="UTF-8"?>\n<!-- drawn by hand -->\n' : '';
  const more = icon === 'xml' ? ' class="icon" data-name="icon" style="enable-background:new 0 0 96 96"' : '';
  const svg = `${head}<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"${more}><rect width="96" height="96" rx="22" fill="${colour}"/><text x="48" y="64" font-family="sans-serif" font-size="44" fill="#fff" text-anchor="middle">${sign}</text></svg>`;
  return { contentType: 'image/svg+xml', bytes: Buffer.from(svg) };
}
