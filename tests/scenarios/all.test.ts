import { describe, expect, it } from 'vitest';
import { allScenarios } from './all';

const scenarios = await allScenarios();

describe.runIf(scenarios.size > 0)('scenarios', () => {
  it.each([...scenarios])('%s', { timeout: 60_000 }, async (_name, scenario) => {
    await expect(scenario.run({ say: () => undefined, words: [], isShort: true })).resolves.toBeUndefined();
  });
});
