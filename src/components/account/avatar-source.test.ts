import { expect, it } from 'vitest';
import { resolveAvatarSource } from './avatar-source';

const service = 'https://account.example/base/path';
const svg = '<svg xmlns="http://www.w3.org/2000/svg"/>';

it.each([
  ['https://cdn.example/a.png', 'https://cdn.example/a.png'],
  [' avatars/me.png ', 'https://account.example/avatars/me.png'],
  ['/avatars/me%20.png', 'https://account.example/avatars/me%20.png'],
  ['data:image/png;base64,AAAA', 'data:image/png;base64,AAAA'],
  ['data:IMAGE/PNG;;Base64,AQ==', 'data:IMAGE/PNG;;Base64,AQ=='],
  ['data:image/gif,%47IF', 'data:image/gif,%47IF'],
])('loads %s', (avatar, uri) => {
  expect(resolveAvatarSource(avatar, service)).toEqual({ kind: 'image', uri });
});

it.each([
  `data:image/svg+xml,${encodeURIComponent(svg)}`,
  `data:image/svg+xml;utf8,${encodeURIComponent(` <?xml version="1.0"?>\n${svg}`)}`,
  `data:image/svg+xml;base64,${btoa(svg)}`,
])('draws %s', (avatar) => {
  expect(resolveAvatarSource(avatar, service)).toMatchObject({ kind: 'svg', xml: expect.stringContaining(svg) as string });
});

it.each([
  undefined,
  ' ',
  '//cdn.example/a.png',
  'javascript:alert(1)',
  'a b.png',
  'a%2.png',
  'https://someone@cdn.example/a.png',
  'data:text/html,hello',
  'data:image/png;base64;base64,AAAA',
  'data:image/png;name=x,AAAA',
  'data:image/png;base64,AB==',
  'data:image/png;base64,AAA=A',
  'data:image/png;base64,AAAAA',
  'data:image/png;base64,',
  'data:image/gif,<b>',
  `data:image/svg+xml,${encodeURIComponent('<html><svg></html>')}`,
  'data:image/svg+xml;base64,/w==',
])('refuses %s', (avatar) => {
  expect(resolveAvatarSource(avatar, service)).toBeNull();
});

it('needs a service for a path, and takes no picture of more than two megabytes', () => {
  expect(resolveAvatarSource('avatars/me.png', '')).toBeNull();
  expect(resolveAvatarSource(`data:image/png;base64,${'A'.repeat(2_796_202)}`, service)).not.toBeNull();
  expect(resolveAvatarSource(`data:image/png;base64,${'A'.repeat(2_796_204)}`, service)).toBeNull();
  expect(resolveAvatarSource(`data:${';'.repeat(6_000_000)},`, service)).toBeNull();
});
