import { expect, it } from 'vitest';
import { inlineRelaySmallImage } from './inline-image';
import { toPromptAttachment } from './prompt-attachment';
import { smallPromptImageFact } from './small-prompt-image';

const image = (size: number, id = ' batch:0 ') =>
  inlineRelaySmallImage({ id, name: 'a.png', mime: 'image/png', bytes: new Uint8Array(size) });

it('takes a picture with the prompt up to 200000 bytes', () => {
  const largest = image(200_000);
  expect(largest).toMatchObject({ stagingId: 'inline:batch:0', size: 200_000, kind: 'image' });
  expect(smallPromptImageFact(toPromptAttachment(largest))).toEqual({ name: 'image', mime: 'image/png', kind: 'image', size: 200_000 });
  expect(() => image(200_001)).toThrow('中继小图超过 200000 B 上限');
  expect(() => image(1, ' ')).toThrow('中继小图缺少本地身份');
});

it.each<[string, Parameters<typeof smallPromptImageFact>[0], boolean]>([
  ['staged through the cloud', { stagingRef: 's5:01234567-89ab-cdef-0123-456789abcdef' }, true],
  ['staged under a name in capitals', { stagingRef: 's5:01234567-89AB-cdef-0123-456789abcdef' }, false],
  ['staged at the computer', { stagingRef: 'staging:0123456789abcdef01234567' }, false],
  ['of another kind than it says', { mime: 'image/PNG', url: 'data:image/png;base64,AAAA' }, false],
  ['cut off', { mime: 'image/png', url: 'data:image/png;base64,AAA' }, false],
])('knows whether a picture %s is a small one', (_, attachment, isSmall) => {
  expect(smallPromptImageFact(attachment) !== null).toBe(isSmall);
});
