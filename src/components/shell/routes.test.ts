import { expect, it } from 'vitest';
import { deviceGateRouteExempt } from './routes';

it('covers every page but those where account and computers are managed', () => {
  expect(['/profile/', '/devices/abc', '/store', '/billing'].filter(deviceGateRouteExempt)).toHaveLength(4);
  expect(['', '/', '/profiles', '/conversation/x'].filter(deviceGateRouteExempt)).toEqual([]);
});
