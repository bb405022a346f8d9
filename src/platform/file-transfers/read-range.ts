import { codedError } from '../../../lib/coded-error';
import type { FilePart } from './port';

interface RangeReply {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
}

/** Answers the size of the whole file, if the reply is the part that was asked for. */
export function readRange({ status, headers }: RangeReply, { offset, length }: FilePart, received: number): number {
  const range = Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-range')?.[1];
  const [, first, last, size] = (/^bytes (\d+)-(\d+)\/(\d+)$/.exec(range ?? '') ?? []).map(Number);
  const isAsked = status === 206 && first === offset && received === (last ?? 0) - offset + 1 && received <= length;
  if (!isAsked || size === undefined) throw codedError('asset_truncated');
  return size;
}
