import { expect, it } from 'vitest';
import { isNativeDestination } from './native-destination';

it.each(['/', '/profile?from=pill#top', '/(tabs)/apps', 'zezovur://share', 'zezovur:///conversation/a%20b', `/${'a'.repeat(4095)}`])(
  '%s is a page of the app',
  (destination) => {
    expect(isNativeDestination(destination)).toBe(true);
  },
);

it.each([
  '',
  '/app-view/notes',
  '/(tabs)/app-view/notes',
  '//other.example/profile',
  'https://other.example/profile',
  'zezovur://someone@share',
  'zezovur://app-view/notes',
  '/a%2Fb',
  '/broken%2',
  '/back\\slash',
  '/line\nbreak',
  `/${'a'.repeat(4096)}`,
])('%s is none', (destination) => {
  expect(isNativeDestination(destination)).toBe(false);
});
