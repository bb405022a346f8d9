import { codedError } from '../../../lib/coded-error';
import type { FilePart } from './port';

interface RangeReply {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
}

/** What part of which whole is coming, if it is the one that was asked for. */
export function readRange(
  { status, headers }: RangeReply,
  { offset, length }: FilePart,
): { readonly size: number; readonly written: number } {
  const range = Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-range')?.[1];
  const [, first, last = 0, size = 0] = (/^bytes (\d+)-(\d+)\/(\d+)$/.exec(range ?? '') ?? []).map(Number);
  const written = last - offset + 1;
  if (status !== 206 || first !== offset || written > length) throw codedError('asset_truncated');
  return { size, written };
}
