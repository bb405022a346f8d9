import { expect, it } from 'vitest';
import { deviceKey, personKey, readConversationKey } from './conversation-key';
import { normalizeFriendExternalUrl } from './external-link';
import { parseInviteTarget } from './invite-link';

it.each([
  ['HTTPS://Example.COM:443/A?q=%20#é', 'https://example.com/A?q=%20#%C3%A9'],
  [`https://a.example/${'x'.repeat(4078)}`, `https://a.example/${'x'.repeat(4078)}`],
])('opens %s', (link, normal) => {
  expect(normalizeFriendExternalUrl(link)).toBe(normal);
});

it.each([
  'http://a.example/',
  'https://me@a.example/',
  'https://a.example:8443/',
  'https://example/',
  'https://192.168.1.1/',
  'https://[::1]/',
  'https://router.home/',
  'https://x.localhost/',
  'https://a..example/',
  'https://-a.example/',
  `https://${'a'.repeat(64)}.example/`,
  'https://a.e/',
  'https://a.example/a b',
  'https://a.example\\@b.example/',
  'https://a.example/%2',
  'https://a.example/\ud800',
  `https://a.example/${'é'.repeat(2040)}`,
  'https://bücher.example/',
  7,
])('refuses %s', (link) => {
  expect(normalizeFriendExternalUrl(link)).toBeNull();
});

it('knows from the key alone whom one talks to', () => {
  expect(readConversationKey(personKey('204977'))).toEqual({ kind: 'person', person: '204977' });
  expect(readConversationKey(deviceKey('7', 'pc-1'))).toEqual({ kind: 'device', owner: '7', device: 'pc-1', key: 'device:7:7:pc-1' });
  expect(readConversationKey('device:7:8:pc')).toMatchObject({ owner: '7', device: 'pc' });
  for (const key of ['', 'person:07', 'person:7 ', 'device:7:7:../x', 'device:7:7:', ['person:7'], undefined])
    expect(readConversationKey(key)).toBeNull();
});

it.each([
  ['orvo://user/Mara_L/', 'mara_l'],
  ['ORVO://USER/a%62c', 'abc'],
  [' ZEZOVUR://Invite/Abc_-123/ ', 'Abc_-123'],
  ['http://www.orvo.example:8080/u/Abc_-123?from=x#y', 'Abc_-123'],
  ['orvo://user/a', undefined],
  ['orvo://user/mara?x', undefined],
  ['orvo://user/%zz', undefined],
  ['zezovur://invite/abc', undefined],
  ['zezovur://invite/Abc_%2F-123', undefined],
  ['https://orvo.example/U/Abc_-123', undefined],
  ['https://orvo.example.evil.example/u/Abc_-123', undefined],
  ['https://', undefined],
  ['', undefined],
])('reads the code "%s" as %s', (code, expected) => {
  const target = parseInviteTarget(code, 'https://orvo.example/');
  expect(target?.kind === 'user' ? target.orvoId : target?.ticket).toBe(expected);
});
