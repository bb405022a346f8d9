import { expect, it } from 'vitest';
import { incomingSharePath } from './incoming-share-path';

it('opens the share page for files from other apps and for nothing else', () => {
  expect(['zezovur://expo-sharing', 'zezovur://expo-sharing/?from=photos'].map(incomingSharePath)).toEqual(['/share', '/share']);
  const others = [
    '/profile',
    'zezovur://expo-sharing:80',
    'zezovur://expo-sharing/more',
    'zezovur://me@expo-sharing',
    'https://expo-sharing',
  ];
  expect(others.map(incomingSharePath)).toEqual(others);
});
