// The archive that a mini app's page comes in. It was made elsewhere, so every entry of its directory is checked before anything is
// unpacked: where it would lie, what it is, how large it gets, and whether the archive agrees with itself.
import { Inflate } from 'fflate';
import { tellUser } from '../../../../lib/coded-error';

interface ArchiveLimits {
  readonly maxCompressedBytes: number;
  readonly maxDecompressedBytes: number;
  readonly maxFileBytes: number;
  readonly maxFiles: number;
  /** How much larger than the archive all files together may be. */
  readonly maxCompressionRatio: number;
  /** Smaller archives may hold whatever they like in comparison. */
  readonly ratioFloorBytes: number;
}

const MEBIBYTE = 1_048_576;
const DEFAULT_BUNDLE_LIMITS: ArchiveLimits = {
  maxCompressedBytes: 20 * MEBIBYTE,
  maxDecompressedBytes: 256 * MEBIBYTE,
  maxFileBytes: 64 * MEBIBYTE,
  maxFiles: 10_000,
  maxCompressionRatio: 100,
  ratioFloorBytes: 65_536,
};

export interface ArchiveEntry {
  /** Its path; that of a directory ends in "/". */
  readonly name: string;
  readonly size: number;
  readonly crc: number;
  readonly isPacked: boolean;
  /** Where its contents begin and end in the archive. */
  readonly start: number;
  readonly end: number;
}

export const refusedPackage = (reason: string, cause?: unknown) => tellUser(reason, { code: 'bundle_verify_failed', cause });

const refuse = (reason: string): never => {
  throw refusedPackage(`bundle ${reason}`);
};
const RESERVED = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\..*)?$/i;

/** Whether a path stays below the directory that it is joined to, on every system. */
export function isSafeRelPath(path: string): boolean {
  // oxlint-disable-next-line no-control-regex -- they are what is looked for
  if (path === '' || path.length > 4096 || path.includes('..') || /[\\:\u0000-\u001f]/.test(path)) return false;
  return path
    .replace(/\/$/, '')
    .split('/')
    .every((part) => part !== '' && part !== '.' && !/[. ]$/.test(part) && !RESERVED.test(part));
}

/** What computers of one maker leave in archives beside the files. */
const isAppleDoubleJunk = (name: string) => /^__MACOSX$|(^|\/)(__MACOSX\/|\._[^/]*$|\.DS_Store$)/.test(name);

const END = 0x06054b50;
const ENTRY = 0x02014b50;
const LOCAL = 0x04034b50;
/** Sizes beyond 4 GiB, and targets of links. */
const refusedFields = new Set([0x0001, 0x000d, 0x756e]);

interface Archive {
  readonly bytes: Uint8Array;
  /** The numbers at a place, as archives write them: two bytes, and four. */
  readonly short: (at: number) => number;
  readonly long: (at: number) => number;
}

/** Where the directory lies, and how many entries it has. Remarks may stand behind it. */
function findDirectory({ bytes, short, long }: Archive, maxFiles: number) {
  let end = bytes.length - 22;
  const first = Math.max(0, end - 65_535);
  while (end >= first && !(long(end) === END && end + 22 + short(end + 20) === bytes.length)) end--;
  if (end < first) refuse('ZIP 目录缺失或截断');
  const [count, size, from] = [short(end + 10), long(end + 12), long(end + 16)];
  const isSplit = short(end + 4) !== 0 || short(end + 6) !== 0 || short(end + 8) !== count;
  if (isSplit || count === 0xffff || size === 0xffffffff || from === 0xffffffff) refuse('不支持分卷或 ZIP64');
  if (count > maxFiles) refuse('文件数超限');
  if (from + size !== end) refuse('ZIP 目录边界非法');
  return { from, end, count };
}

function checkFields({ short }: Archive, start: number, length: number): void {
  for (let at = start; at < start + length;) {
    if (at + 4 > start + length) refuse('ZIP 扩展字段截断');
    const next = at + 4 + short(at + 2);
    if (next > start + length) refuse('ZIP 扩展字段长度非法');
    if (refusedFields.has(short(at))) refuse('不支持 ZIP64 或链接元数据');
    at = next;
  }
}

/** The directory's entry at a place; the next one stands at `next`. */
function readListed(archive: Archive, at: number, end: number) {
  const { bytes, short, long } = archive;
  if (at + 46 > end || long(at) !== ENTRY) refuse('ZIP 目录条目非法');
  const [flags, method, crc, packed, size] = [short(at + 8), short(at + 10), long(at + 16), long(at + 20), long(at + 24)];
  const [nameLength, extraLength, commentLength] = [short(at + 28), short(at + 30), short(at + 32)];
  const next = at + 46 + nameLength + extraLength + commentLength;
  if (next > end || nameLength === 0 || short(at + 34) !== 0) refuse('ZIP 条目长度或磁盘号非法');
  if ((flags & 0x2041) !== 0 || (method !== 0 && method !== 8)) refuse('不支持加密或该压缩算法');
  const nameBytes = bytes.subarray(at + 46, at + 46 + nameLength);
  const name = (flags & 0x800) === 0 ? String.fromCharCode(...nameBytes) : new TextDecoder().decode(nameBytes);
  if (!isSafeRelPath(name)) refuse(`含不安全路径（zip-slip）：${JSON.stringify(name)}`);

  const attributes = long(at + 38);
  const kind = (attributes >>> 16) & 0xf000;
  if (kind !== 0 && kind !== 0x8000 && kind !== 0x4000) refuse('禁止符号链接或特殊文件');
  const isDirectory = name.endsWith('/');
  if (!isDirectory && (kind === 0x4000 || (attributes & 0x10) !== 0)) refuse('目录类型与路径不一致');
  if (isDirectory && (size !== 0 || kind === 0x8000)) refuse('目录条目内容非法');
  if (method === 8 && packed === 0) refuse('压缩流为空');
  checkFields(archive, at + 46 + nameLength, extraLength);
  return { name, nameBytes, isDirectory, flags, method, crc, packed, size, offset: long(at + 42), next };
}

/** Where the contents of an entry begin. What stands before them has to say the same as the directory, which begins at `limit`. */
function findContents(archive: Archive, listed: ReturnType<typeof readListed>, limit: number): number {
  const { bytes, short, long } = archive;
  const { nameBytes, flags, method, crc, packed, size, offset } = listed;
  if (offset + 30 > limit || long(offset) !== LOCAL) refuse('ZIP 本地头非法');
  const [nameLength, extraLength] = [short(offset + 26), short(offset + 28)];
  const start = offset + 30 + nameLength + extraLength;
  const agrees = nameLength === nameBytes.length && short(offset + 6) === flags && short(offset + 8) === method;
  if (start + packed > limit || !agrees) refuse('ZIP 本地头与目录不一致');
  if (!nameBytes.every((byte, place) => byte === bytes[offset + 30 + place])) refuse('ZIP 文件名不一致');
  const isDescribedLater = (flags & 8) !== 0;
  if (!isDescribedLater && (long(offset + 14) !== crc || long(offset + 18) !== packed || long(offset + 22) !== size))
    refuse('ZIP 大小或校验值不一致');
  checkFields(archive, offset + 30 + nameLength, extraLength);
  return start;
}

/** `taken`: whether each path is a directory. In order, with a sign for "/" that stands before all others, a path is followed by what lies in it. */
function checkFolders(taken: ReadonlyMap<string, boolean>): void {
  const inOrder = Array.from(taken, ([key, isDirectory]) => ({ path: key.replaceAll('/', '\0'), isDirectory })).sort((one, other) =>
    one.path < other.path ? -1 : 1,
  );
  for (const [place, { path, isDirectory }] of inOrder.entries())
    if (!isDirectory && inOrder[place + 1]?.path.startsWith(`${path}\0`) === true) refuse('文件与目录路径冲突');
}

/** The archive's files, in its order; without directories and litter. */
export function readArchive(bytes: Uint8Array, changes: Partial<ArchiveLimits> = {}): readonly ArchiveEntry[] {
  const limits = { ...DEFAULT_BUNDLE_LIMITS, ...changes };
  if (bytes.length > limits.maxCompressedBytes) refuse('压缩字节超限');
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const archive: Archive = { bytes, short: (at) => view.getUint16(at, true), long: (at) => view.getUint32(at, true) };
  const { from, end, count } = findDirectory(archive, limits.maxFiles);

  const entries: (ArchiveEntry & { readonly offset: number })[] = [];
  const taken = new Map<string, boolean>();
  let total = 0;
  let at = from;
  for (let index = 0; index < count; index++) {
    const listed = readListed(archive, at, end);
    const { name, size, crc, method, packed, offset } = listed;
    // Two paths that some system holds to be one are one.
    const key = name.replace(/\/$/, '').normalize('NFC').toLowerCase();
    if (taken.has(key)) refuse('重复或大小写冲突路径');
    taken.set(key, listed.isDirectory);
    if (size > limits.maxFileBytes) refuse('单文件解压字节超限');
    total += size;
    if (total > limits.maxDecompressedBytes) refuse('解压总字节超限');
    const start = findContents(archive, listed, from);
    entries.push({ name, size, crc, isPacked: method === 8, start, end: start + packed, offset });
    at = listed.next;
  }
  if (at !== end) refuse('ZIP 目录尺寸不一致');
  checkFolders(taken);
  const inPlace = [...entries].sort((one, other) => one.offset - other.offset);
  if (inPlace.some(({ offset }, place) => offset < (inPlace[place - 1]?.end ?? 0))) refuse('ZIP 条目范围重叠');
  if (bytes.length >= limits.ratioFloorBytes && total > bytes.length * limits.maxCompressionRatio) refuse('压缩比超限');
  return entries.filter(({ name }) => !name.endsWith('/') && !isAppleDoubleJunk(name));
}

const remainders = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = (value & 1) === 0 ? value >>> 1 : 0xedb88320 ^ (value >>> 1);
  return value;
});

/** What is unpacked at once. A stream that lies about its size makes a thousand times as much of it, and no more. */
const SLICE = 4096;
/** What is handed on at once of a file that was not packed. */
const PLAIN_SLICE = 262_144;

/** The contents of a file, piece by piece. Fails when they are not what the directory says. */
export function* contentsOf(bytes: Uint8Array, { start, end, size, crc, isPacked }: ArchiveEntry): Generator<Uint8Array> {
  let left = size;
  let check = 0xffffffff;
  const checked = (piece: Uint8Array) => {
    left -= piece.length;
    if (left < 0) refuse('实际解压量超过声明');
    for (const byte of piece) check = (remainders[(check ^ byte) & 0xff] ?? 0) ^ (check >>> 8);
    return piece;
  };
  if (isPacked) {
    let pieces: Uint8Array[] = [];
    const inflate = new Inflate((piece) => pieces.push(piece));
    for (let at = start; at < end; at += SLICE) {
      try {
        inflate.push(bytes.subarray(at, Math.min(end, at + SLICE)), at + SLICE >= end);
      } catch (error) {
        throw refusedPackage('bundle 解压失败', error);
      }
      for (const piece of pieces) if (piece.length > 0) yield checked(piece);
      pieces = [];
    }
  } else for (let at = start; at < end; at += PLAIN_SLICE) yield checked(bytes.subarray(at, Math.min(end, at + PLAIN_SLICE)));
  if (left !== 0 || (check ^ 0xffffffff) >>> 0 !== crc) refuse('解压长度或 CRC 校验失败');
}
