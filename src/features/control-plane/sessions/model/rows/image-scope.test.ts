import { expect, it } from 'vitest';
import { isRegisteredImage } from '../projection/registered-image';
import { buildImageScopes, imageScopeKey, isLocalImageReference, resolveRegisteredImage } from './image-scope';

const image = (name: string, digit: string, sourcePath?: string) => {
  const sha256 = digit.repeat(64);
  return {
    mime: 'image/png',
    path: `C:\\assets\\${name}`,
    name,
    size: 1,
    sha256,
    assetId: sha256,
    url: `/${name}`,
    ...(sourcePath === undefined ? {} : { sourcePath }),
  };
};
const first = image('a b.png', '1', '/project/plot.png');
const second = image('c.png', '2');
const calls = new Map([
  ['draws', { status: 'success', images: [second] }],
  ['fails', { status: 'error' }],
]);
const scopes = buildImageScopes(
  [
    { id: 'u', sessionId: 's', role: 'user', createdAt: 1, parts: [{ id: 'i', kind: 'image', image: first }] },
    {
      id: 'a',
      sessionId: 's',
      role: 'assistant',
      createdAt: 2,
      parts: [
        { id: 'before', kind: 'text' },
        { id: 'draws', kind: 'tool', toolCallId: 'draws' },
        { id: 'after', kind: 'text' },
        { id: 'fails', kind: 'tool', toolCallId: 'fails' },
        { id: 'last', kind: 'text' },
      ],
    },
  ],
  (id) => calls.get(id),
);

it.each<[string, string, string | undefined, string?]>([
  ['before', 'file:///c:/assets/a%20b.png', 'a b.png'],
  ['before', 'C:\\assets\\c.png', undefined],
  ['draws', 'C:/assets/c.png', undefined],
  ['after', 'c:/assets/./x/../c.png', 'c.png'],
  ['after', '/project/plot.png', 'a b.png'],
  ['after', 'plot.png', 'a b.png', '/project/'],
  ['after', 'plot.png', undefined],
  ['after', 'C:/../../assets/c.png', 'c.png'],
  // A failed call may have drawn the plot anew, so that the older picture would be a wrong answer.
  ['last', '/project/plot.png', undefined],
  ['last', 'a b.png', 'a b.png', 'C:\\assets\\'],
  ['last', 'https://host/c.png', undefined],
])('in the part "%s", %s is %s', (part, reference, name, base) => {
  expect(resolveRegisteredImage(scopes.get(imageScopeKey('a', part)), reference, base)?.name).toBe(name);
});

it('tells files of the computer from addresses, and assets from anything else', () => {
  expect(['a.png', 'd:\\a.png', 'FILE:///a', 'data:image/png,', 'HTTPS://a', 'blob:1', 'mailto:a'].map(isLocalImageReference)).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
  expect(
    [first, { ...first, assetId: 'x' }, { ...first, size: -1 }, { ...first, sha256: 'A'.repeat(64), assetId: 'A'.repeat(64) }].map(
      isRegisteredImage,
    ),
  ).toEqual([true, false, false, false]);
});
