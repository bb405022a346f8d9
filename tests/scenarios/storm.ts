import { deepEqual } from 'node:assert/strict';
import type { Scenario } from './scenario';
import { playStorm } from './storm/play';

export const scenario: Scenario = {
  about: 'a day on which everything fails, drawn from the number that is named; with "prompts" or the like behind it, nothing else is used',
  async run({ say, words: [seed = 1, ...only] }) {
    deepEqual(await playStorm(Number(seed), say, only), []);
  },
};
