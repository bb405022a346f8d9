import { describe, expect, it } from 'vitest';
import { allScenarios } from './all';

const scenarios = await allScenarios();

describe.runIf(scenarios.size > 0)('scenarios', () => {
  it.each([...scenarios])('%s', async (_name, scenario) => {
    await expect(scenario.run({ say: () => undefined, words: [], isShort: true })).resolves.toBeUndefined();
  });
});
