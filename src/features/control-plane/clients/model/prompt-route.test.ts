import { expect, it } from 'vitest';
import { promptRoute, sentAttachment } from './prompt-route';

const image = (bytes: number, mime = 'image/png') => ({ mime, url: `data:image/png;base64,${'A'.repeat((bytes / 3) * 4)}` });
const inCloud = { stagingRef: 's5:01234567-89ab-4def-8123-456789abcdef' };
const onRelay = { stagingRef: `relay:staging:${'a1'.repeat(12)}` };
const staged = { stagingRef: 'staging:1' };

const anywhere = { cloudOnly: false, skipRtc: false, directOnly: false, directPathOnly: false };
const direct = { ...anywhere, directOnly: true };
const noRelay = { ...direct, directPathOnly: true };

it.each([
  ['nothing attached', [], {}, anywhere],
  ['a small image', [image(99_999)], {}, direct],
  ['a small image without a data channel', [image(99_999)], { channel: false }, anywhere],
  ['a small image, forced through the cloud', [image(99_999)], { force: true }, { ...anywhere, skipRtc: true }],
  ['small images of which one waits in the cloud', [image(3), inCloud], {}, { ...anywhere, cloudOnly: true, skipRtc: true }],
  ['a file on the medium relay', [onRelay, image(3)], {}, direct],
  ['one without a data channel', [onRelay, image(3)], { channel: false }, anywhere],
  ['one, forced through the cloud', [onRelay], { force: true }, { ...anywhere, skipRtc: true }],
  ['an image over the limit', [image(200_001)], {}, noRelay],
  ['an image under another name', [image(3, 'image/jpeg')], {}, noRelay],
  ['a file staged at the computer', [staged, inCloud], { force: true }, { ...noRelay, skipRtc: true }],
])('sends a prompt with %s', (_, attachments, { force = false, channel = true }: { force?: boolean; channel?: boolean }, route) => {
  expect(promptRoute(attachments, force, channel)).toEqual(route);
});

it('names a relayed file as the engine knows it', () => {
  expect([onRelay, staged].map(sentAttachment)).toEqual([{ stagingRef: `staging:${'a1'.repeat(12)}` }, staged]);
});
