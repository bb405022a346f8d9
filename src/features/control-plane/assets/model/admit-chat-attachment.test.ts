import { expect, it } from 'vitest';
import type { RoadForFiles } from '../../connection/model/road-for-files';
import { admitChatAttachment } from './admit-chat-attachment';

const roads = ['direct', 'relay', 'tunnel'] as const;

it.each<[size: number, image: readonly string[], document: readonly string[]]>([
  [0, ['direct', 'small', 'small'], ['direct', 'pool', 'pool']],
  [200_000, ['direct', 'small', 'small'], ['direct', 'pool', 'pool']],
  [200_001, ['direct', 'relay', 'pool'], ['direct', 'relay', 'pool']],
  [2_097_152, ['direct', 'relay', 'pool'], ['direct', 'relay', 'pool']],
  [2_097_153, ['direct', 'pool', 'pool'], ['direct', 'pool', 'pool']],
  [500_000_000, ['direct', 'pool', 'pool'], ['direct', 'pool', 'pool']],
  [500_000_001, ['direct', 'size', 'size'], ['direct', 'size', 'size']],
])('%i bytes go directly, over a relay and through the tunnel as %j, a document as %j', (size, ...expected) => {
  const ways = [true, false].map((isImage) =>
    roads.map((road) => Object.values(admitChatAttachment({ size, isImage }, { road, smallImageCount: 3 }))[0] as string),
  );
  expect(ways).toEqual(expected);
});

it.each<[RoadForFiles, images: number, congested: boolean, string]>([
  ['lan', 4, false, 'images'],
  ['lan', 3, true, 'direct'],
  ['relay', 0, true, 'congested'],
  ['confirming', 0, false, 'confirming'],
  ['phone-offline', 0, false, 'phone-offline'],
  ['computer-offline', 0, false, 'computer-offline'],
  ['none', 0, false, 'none'],
])('on the road %s, with %i pictures before and a crowded relay %s, a photo meets "%s"', (road, smallImageCount, congested, expected) => {
  expect(Object.values(admitChatAttachment({ size: 1000, isImage: true }, { road, smallImageCount, congested }))).toEqual([expected]);
});
