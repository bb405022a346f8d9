import { expect, it } from 'vitest';
import type { Core } from '../runtime/core';
import type { ModelSpeeds } from '../storage/speed-records';
import { createSpeeds } from './speeds';

it('smooths what is measured of each model, over all runs of the app', async () => {
  let saved: ModelSpeeds = { 'hill/stone': { tpm: 1200, samples: 1 } };
  const storage = {
    loadModelSpeeds: async () => saved,
    saveModelSpeeds: async (speeds: ModelSpeeds) => {
      saved = speeds;
    },
  };
  const sessionModelById = {
    old: { providerId: 'hill', modelId: 'stone' },
    new: { providerId: 'hill', modelId: 'pebble' },
  };
  const speeds = createSpeeds({ read: () => ({ sessionModelById }), deps: { storage } } as unknown as Core);
  await Promise.all([
    speeds.recordSample('old', 2000),
    speeds.recordSample('new', 600),
    speeds.recordSample('new', 0),
    speeds.recordSample('gone', 9),
  ]);
  expect(saved).toEqual({ 'hill/stone': { tpm: 1440, samples: 2 }, 'hill/pebble': { tpm: 600, samples: 1 } });
  expect(await speeds.getAllSpeeds()).toEqual(saved);

  for (const speed of [900, 300, 0]) speeds.recordSubagentSpeed('s', 'a', speed);
  speeds.recordSubagentSpeed('s', 'b', 200);
  expect([speeds.getSubagentSpeedTotal('s', ['a', 'b', 'c']), speeds.getSubagentSpeedTotal('other', ['a'])]).toEqual([500, 0]);
});
