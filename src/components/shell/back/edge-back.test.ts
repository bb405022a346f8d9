import { expect, it } from 'vitest';
import { rootBackGestureOwner, tabsEdgeBackEnabled } from './edge-back';

it('goes back by swipe on iOS only, from the pages beside and above the first', () => {
  const tab = { platform: 'ios', pathname: '/profile', focused: true, appActive: false };
  const pushed = { platform: 'ios', ready: true, appActive: false, route: { key: 'k', name: 'billing' } };
  expect([tab, { ...tab, pathname: '/' }, { ...tab, appActive: true }, { ...tab, platform: 'android' }].map(tabsEdgeBackEnabled)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect(
    [pushed, { ...pushed, route: { key: 'k', name: 'recharge' } }, { ...pushed, ready: false }, { ...pushed, platform: 'android' }].map(
      rootBackGestureOwner,
    ),
  ).toEqual(['["k","billing",null]', null, null, null]);
});
