import { expect, it } from 'vitest';
import { createInitialData } from '../../core/initial-data';
import type { RuntimeData } from '../../core/state';
import { retryStep } from './retry-step';

it('does the least that can help', () => {
  const { runtimeConfig, ...rest } = createInitialData({} as RuntimeData['runtimeConfig'], {} as RuntimeData['activeSessionExtras']);
  const step = (deviceId: string, change: Partial<RuntimeData> = {}) =>
    retryStep({ ...rest, runtimeConfig: { ...runtimeConfig, deviceId }, ...change });
  const givenUp = { source: 'recovery', kind: 'exhausted', text: '' } as const;
  expect([step('', { connectionFence: 'manual_recovery' }), step('pc')]).toEqual(['read computers', 'look again']);
  expect([step('pc', { connectionFence: 'manual_recovery' }), step('pc', { notice: givenUp })]).toEqual(['connect', 'connect']);
});
