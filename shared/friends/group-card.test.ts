/*
 * Checks group messages that post files: writing a card, reading it back, and picking the delivery
 * that concerns one viewer. Most cards go through the encoder and then the decoder, so the limits
 * of both apply, while hand-written JSON covers what the encoder would not produce. The last case
 * does the same for the text that names a group and its files.
 */
import { expect, it } from 'vitest';
import { decodeGroupAttachmentCard, deliveryAttachmentsFor, encodeGroupAttachmentCard, matchGroupDeliveryForViewer } from './group-card';
import { decodeGroupFileTransportText, encodeGroupFileTransportText, isGroupFileTransportText } from './group-files';

/**
 * Repeated here because the module does not export it; the two must change together.
 */
const MARK = 'orvoFriendGroupAttachments';
const file = { name: 'a.png', kind: 'image', mime: 'image/png', size: 3, sha256: 'ff' } as const;
const to = (name: string, ids: readonly string[] = ['1']) => ({ to: name, requestId: `r-${name}`, ids });
const read = (fields: object) => decodeGroupAttachmentCard(JSON.stringify({ [MARK]: 1, ...fields }));

it('reads what it has written, each field within its limit and no sign cut in half', () => {
  // The moon takes two units. After trimming, the text has 4001 units against 4000 and the name
  // 256 against 255, so each limit falls inside the sign and drops it whole.
  const card = {
    text: ` ${'x'.repeat(3999)}🌙`,
    files: [{ ...file, name: `${'n'.repeat(254)}🌙`, size: 2.9 }, {}],
    deliveries: [to(' 7 ')],
  };
  expect(decodeGroupAttachmentCard(encodeGroupAttachmentCard(card))).toEqual({
    text: 'x'.repeat(3999),
    files: [
      { ...file, name: 'n'.repeat(254), size: 2 },
      { name: 'file', kind: 'file', mime: 'application/octet-stream', size: 0, sha256: '' },
    ],
    deliveries: [{ to: '7', requestId: 'r- 7', ids: ['1'] }],
  });
  expect(encodeGroupAttachmentCard({ files: [], deliveries: [] })).toBe(`{"${MARK}":1,"text":"","files":[],"deliveries":[]}`);
});

it('gives up deliveries before text when a card grows too long, never the last one', () => {
  // Two of the 30 have a blank request id and go first, leaving 28, of which 24 are kept. Cutting
  // before filtering would leave 22.
  const many = Array.from({ length: 30 }, (_, at) => ({ ...to(String(at)), requestId: at < 2 ? ' ' : 'r' }));
  expect(read(JSON.parse(encodeGroupAttachmentCard({ files: [file], deliveries: many })) as object)?.deliveries).toHaveLength(24);
  const written = (length: number) => {
    const card = encodeGroupAttachmentCard({
      text: 'x'.repeat(4000),
      files: [file],
      deliveries: [1, 2, 3].map(() => to('7', ['i'.repeat(length)])),
    });
    const { text, deliveries } = read(JSON.parse(card) as object) ?? {};
    return [text?.length, deliveries?.length];
  };
  // Ids of 3000 make about 13,000 units with the text, which fits. Ids of 4000 make about 16,000,
  // so one delivery goes. An id of 20,000 is too long even alone, so the last delivery stays and
  // the text shrinks to 200.
  expect([written(3000), written(4000), written(20_000)]).toEqual([
    [4000, 3],
    [4000, 2],
    [200, 1],
  ]);
});

it.each([
  ['{}', undefined],
  ['[]', undefined],
  [`{"${MARK}":"1","files":[{"name":"a"}]}`, undefined],
  [`{"${MARK}":1,"files":[${'{},'.repeat(8)}{"name":"a"}]}`, undefined],
  [`{"${MARK}":1,"files":[${'{"name":"a"},'.repeat(9)}{"name":"a"}]}`, 8],
])('finds the files of %s', (text, files) => {
  // Only the first eight entries are looked at: eight empty ones hide a named ninth, and ten named
  // ones count as eight.
  expect(decodeGroupAttachmentCard(text)?.files.length).toBe(files);
});

it('knows which delivery is whose', () => {
  const card = { text: '', files: [file, { ...file, sha256: '' }], deliveries: [to('7/d1'), to('7')] };
  const find = (senderAccountId: string, deliveries = card.deliveries, ownDeviceId = 'd2') => {
    const match = matchGroupDeliveryForViewer({ ...card, deliveries }, { senderAccountId, ownAccountId: '7', ownDeviceId });
    return match && `${match.direction} ${match.delivery.to}`;
  };
  // The device's own entry beats the account's, whatever their order. Account 77 must not pass for
  // account 7.
  expect([
    find('8'),
    find('8', [to('7/d1')]),
    find('8', card.deliveries, ' d1 '),
    find('7'),
    find('8', []),
    find('8', [to('77/d2')]),
  ]).toEqual(['in 7', 'in 7/d1', 'in 7/d1', 'out 7/d1', undefined, undefined]);
  // One id for two files: the first takes `1`, the second has neither id nor digest and gets the
  // request id with its position. With no ids the first falls back to its digest.
  const ids = (delivery: ReturnType<typeof to>) => deliveryAttachmentsFor(card, delivery).map(({ id }) => id);
  expect([ids(to('7')), ids(to('7', []))]).toEqual([
    ['1', 'r-7-1'],
    ['ff', 'r-7-1'],
  ]);
});

it('names the group that files belong to', () => {
  const text = encodeGroupFileTransportText({ groupId: ' g1 ', groupName: '灯笼', files: [' a.pdf', ''] });
  expect(decodeGroupFileTransportText(text)).toEqual({ groupId: 'g1', groupName: '灯笼', files: [' a.pdf', 'file'] });
  expect([text, encodeGroupFileTransportText({ groupId: ' ' }), '{}', '你好'].map(isGroupFileTransportText)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});
