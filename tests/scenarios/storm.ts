import { deepEqual } from 'node:assert/strict';
import type { Scenario } from './scenario';
import { playStorm } from './storm/play';

export const scenario: Scenario = {
  about: 'a day on which everything is used and everything fails, drawn from the number that is named',
  async run({ say, words: [seed = 1] }) {
    deepEqual(await playStorm(Number(seed), say), []);
  },
};
