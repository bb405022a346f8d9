import { strToU8, zipSync } from 'fflate';
import { expect, it } from 'vitest';
import { contentsOf, isSafeRelPath, readArchive } from './read-archive';

interface Part {
  readonly name: string;
  readonly text?: string;
  /** Changes of its entry in the directory: place and value, 16 bits each. */
  readonly entry?: readonly (readonly [number, number])[];
  readonly local?: readonly (readonly [number, number])[];
}

const plainText = 'a plain file';

/** An archive of files as they are, with whatever somebody might write into its tables. */
function archive(parts: readonly Part[], end: readonly (readonly [number, number])[] = [], comment = ''): Uint8Array {
  const whole = zipSync(
    Object.fromEntries(
      parts.map(({ text = plainText }, at) => [`${at}`.padEnd(parts[at]?.name.length ?? 0, '~'), [strToU8(text), { level: 0 }]]),
    ),
  );
  const bytes = new Uint8Array(whole.length + comment.length);
  bytes.set(whole);
  bytes.set(strToU8(comment), whole.length);
  const view = new DataView(bytes.buffer);
  const tail = whole.length - 22;
  view.setUint16(tail + 20, comment.length, true);
  let at = view.getUint32(tail + 16, true);
  for (const { name, entry = [], local = [] } of parts) {
    const start = view.getUint32(at + 42, true);
    bytes.set(strToU8(name, true), at + 46);
    bytes.set(strToU8(name, true), start + 30);
    for (const [place, value] of entry) view.setUint16(at + place, value, true);
    for (const [place, value] of local) view.setUint16(start + place, value, true);
    at += 46 + name.length + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  for (const [place, value] of end) view.setUint16(tail + place, value, true);
  return bytes;
}

const textOf = (bytes: Uint8Array, at = 0) => {
  const entry = readArchive(bytes)[at];
  if (entry === undefined) throw new Error('no such entry');
  return new TextDecoder().decode(Uint8Array.from([...contentsOf(bytes, entry)].flatMap((piece) => [...piece])));
};

it('reads what is in an archive, packed or not, and leaves out litter', () => {
  const long = 'lantern '.repeat(20_000);
  const packed = zipSync({ 'index.html': strToU8(long), 'a/b.js': strToU8('1'), __MACOSX: { x: strToU8('') }, 'a/._b.js': strToU8('') });
  expect(readArchive(packed).map(({ name }) => name)).toEqual(['index.html', 'a/b.js']);
  expect([textOf(packed), textOf(packed, 1)]).toEqual([long, '1']);
  // The end of an archive that only looks like one stands in a remark behind it.
  expect(textOf(archive([{ name: 'a' }], [], 'PK\u0005\u0006 and then 18 more letters'))).toBe(plainText);
  expect(readArchive(zipSync({}))).toEqual([]);
});

it('takes no path that leads out of its directory, or that some system reads otherwise', () => {
  const bad = [
    '',
    '../b',
    'a/../b',
    'a..b',
    '/abs',
    'a//b',
    'a/./b',
    'dir\\file',
    'c:x',
    'a.',
    'a ',
    'CON',
    'x/con.txt',
    'Lpt9.log',
    'a\tb',
  ];
  expect(bad.filter(isSafeRelPath)).toEqual([]);
  expect(['console.txt', 'a/b/', '%2e%2e/x', '应用/页.html'].every(isSafeRelPath)).toBe(true);
});

it('refuses an archive that hides something, or does not agree with itself, before anything of it is unpacked', () => {
  const one = { name: 'one' };
  const changed = (entry: Part['entry'] = [], local: Part['local'] = []) => archive([{ ...one, entry, local }]);
  const cases: readonly (readonly [string, Uint8Array, Parameters<typeof readArchive>[1]?])[] = [
    ['含不安全路径（zip-slip）："../x"', archive([{ name: '../x' }])],
    ['禁止符号链接或特殊文件', changed([[40, 0xa000]])],
    ['目录类型与路径不一致', changed([[40, 0x4000]])],
    ['目录条目内容非法', archive([{ name: 'on/' }])],
    ['重复或大小写冲突路径', archive([{ name: 'One' }, one])],
    ['文件与目录路径冲突', archive([{ name: 'a' }, { name: 'a-b' }, { name: 'a/b' }])],
    ['不支持加密或该压缩算法', changed([[8, 1]])],
    ['不支持加密或该压缩算法', changed([[10, 12]])],
    ['压缩流为空', archive([{ name: 'on/', text: '', entry: [[10, 8]], local: [[8, 8]] }])],
    ['ZIP 本地头与目录不一致', changed([], [[8, 8]])],
    ['ZIP 大小或校验值不一致', changed([], [[14, 7]])],
    ['ZIP 条目长度或磁盘号非法', changed([[34, 1]])],
    ['ZIP 本地头非法', changed([[42, 5]])],
    ['ZIP 条目范围重叠', archive([{ ...one, entry: [[20, 40]], local: [[18, 40]] }, { name: 'two' }])],
    ['不支持分卷或 ZIP64', archive([one], [[4, 1]])],
    ['ZIP 目录边界非法', archive([one], [[12, 3]])],
    ['ZIP 目录缺失或截断', archive([one]).subarray(0, -1)],
    ['文件数超限', archive([one]), { maxFiles: 0 }],
    ['压缩字节超限', archive([one]), { maxCompressedBytes: 20 }],
    ['单文件解压字节超限', archive([one]), { maxFileBytes: 11 }],
    ['解压总字节超限', archive([one, { name: 'two' }]), { maxDecompressedBytes: 20 }],
    ['压缩比超限', zipSync({ a: new Uint8Array(100_000) }), { ratioFloorBytes: 10 }],
  ];
  for (const [why, bytes, limits] of cases) expect(() => readArchive(bytes, limits)).toThrow(`bundle ${why}`);
});

it('ends unpacking when a file is not what the directory says', () => {
  const lying = (size: number) => {
    const bytes = zipSync({ a: new Uint8Array(50_000) });
    const view = new DataView(bytes.buffer);
    const at = view.getUint32(bytes.length - 6, true);
    for (const place of [at + 24, 22]) view.setUint32(place, size, true);
    return () => textOf(bytes);
  };
  expect(lying(49_999)).toThrow('实际解压量超过声明');
  expect(lying(50_001)).toThrow('解压长度或 CRC 校验失败');
  const broken = zipSync({ a: strToU8('lantern '.repeat(99)) });
  broken[35] = 0xff;
  expect(() => textOf(broken)).toThrow('bundle');
});
