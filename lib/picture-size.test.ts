import { expect, it } from 'vitest';
import { pictureSize } from './picture-size';

const bytesOf = (hex: string) => Uint8Array.from(hex.replaceAll(' ', '').match(/../g) ?? [], (byte) => parseInt(byte, 16));
const sizeOf = (hex: string) => {
  const file = bytesOf(hex);
  return pictureSize((at, length) => file.subarray(at, at + length));
};

const webp = (kind: string) => `52494646 00000000 57454250 ${kind}`;
const gifHead = '474946383961 0100 0100 80 00 00 000000 ffffff';

it.each([
  ['PNG', '89504e470d0a1a0a 0000000d 49484452 00004e20 00002710', [20_000, 10_000]],
  ['JPEG, behind what its camera says', `ffd8 ffe1 0006 01020304 ffff ffc2 0011 08 00c8 012c 03`, [300, 200]],
  ['JPEG, with a part that is only a name', `ffd8 ff01 ffc2 0011 08 00c8 012c 03`, [300, 200]],
  ['GIF, whose first picture is larger than it says', `${gifHead} 21fe 02 6869 00 2c 0000 0000 204e 1027 00`, [20_000, 10_000]],
  ['WebP', webp('56503820 00000000 000000 9d012a 2c01 c800'), [300, 200]],
  ['WebP without loss', webp('5650384c 00000000 2f 2bc13100'), [300, 200]],
  ['WebP with more in it', webp('56503858 0a000000 00000000 2b0100 c70000'), [300, 200]],
  [
    'AVIF, with a smaller one in it',
    '00000014 66747970 61766966 69737065 00000000 00000010 00000010 69737065 00000000 0000012c 000000c8',
    [300, 200],
  ],
  [
    'AVIF, with a smaller one far before it',
    `00000014 66747970 61766966 69737065 00000000 00000010 00000010 ${'00'.repeat(9000)} 69737065 00000000 0000012c 000000c8`,
    [300, 200],
  ],
  ['BMP, from its top', `424d 00000000 00000000 00000000 28000000 2c010000 38ffffff`, [300, 200]],
])('reads the size of a %s', (_kind, file, [width, height]) => {
  expect(sizeOf(file)).toMatchObject({ width, height });
});

it.each([
  ['no picture', '3c737667'],
  ['parts without an end', `ffd8 ${'ff'.repeat(5000)}`],
  ['words without an end', `${gifHead} 21fe ${'0161'.repeat(5000)}`],
])('does not know the size of %s', (_what, file) => {
  expect(sizeOf(file)).toBeUndefined();
});

const png = '89504e470d0a1a0a 0000000d 49484452 0000012c 000000c8 0802000000 00000000';

it.each([
  ['a PNG', `${png} 00000000 49444154`, false],
  ['a moving PNG', `${png} 00000002 74455874 6869 00000000 00000008 6163544c`, true],
  ['a WebP with more in it', webp('56503858 0a000000 10000000 2b0100 c70000'), false],
  ['a moving WebP', webp('56503858 0a000000 02000000 2b0100 c70000'), true],
])('knows whether %s moves', (_kind, file, moves) => {
  expect(sizeOf(file)).toEqual({ width: 300, height: 200, moves });
});
