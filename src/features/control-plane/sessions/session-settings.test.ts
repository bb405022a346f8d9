import { expect, it } from 'vitest';
import { openCore } from '../../../../tests/core';
import { createSessionSettings } from './session-settings';

it('learns which model a session runs with that no list has named, as soon as somebody looks', async () => {
  const model = { providerId: 'hanhai', modelId: 'hanhai-max' };
  const calls = {
    getAgentSessionDetail: async () => ({ model: { ...model, label: 'Max' }, thinkingLevel: 'low' }),
    getSessionRuntimeCapabilities: async () => 'what it can do',
  };
  const ask = {
    computer: { read: (question: (its: typeof calls) => unknown) => question(calls) },
  };
  const { core } = openCore();
  const { readSessionCapabilities } = createSessionSettings(core, ask as never);
  expect(await readSessionCapabilities('s1', new AbortController().signal)).toBe('what it can do');
  expect(core.read()).toMatchObject({ sessionModelById: { s1: model }, sessionThinkingById: { s1: 'low' } });
});
