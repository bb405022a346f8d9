// The other scenarios once more, in front of computers and services that say everything that is left open in their own way.
import { equal } from 'node:assert/strict';
import { differences, heard, type Difference } from '../../sandbox/dialect/dialect';
import { allScenarios } from './all';
import type { Scenario } from './scenario';

const SWITCH = 'SANDBOX_DIALECT';
/** Quick ones that meet most of what may be different. */
const short = 'approvals apps archive catalog conversations letters prompts providers recharge session-settings store'.split(' ');

export const scenario: Scenario = {
  about: 'all scenarios in the second dialect, and what was different; with names, those alone',
  async run({ say, words, isShort = false }) {
    const chosen = isShort ? short : words;
    const before = process.env[SWITCH];
    process.env[SWITCH] = 'second';
    const failed: string[] = [];
    try {
      for (const [name, { run }] of await allScenarios()) {
        if (name === 'dialect' || (chosen.length > 0 && !chosen.includes(name))) continue;
        const failure = await run({ say: () => undefined, words: [], isShort: true }).catch((error: unknown) => ({ error }));
        say(`${name.padEnd(24)}${failure === undefined ? 'as promised' : 'FAILED'}`);
        if (failure === undefined) continue;
        failed.push(name);
        say(String(failure.error instanceof Error ? failure.error.stack : failure.error));
      }
    } finally {
      if (before === undefined) delete process.env[SWITCH];
      else process.env[SWITCH] = before;
    }
    say('\nWhat was different, and how often:\n');
    for (const [difference, [what, how]] of Object.entries(differences))
      say(`${String(heard.get(difference as Difference) ?? 0).padStart(9)}  ${what} ${how}`);
    equal(failed.join(), '');
    // A difference that no scenario meets proves nothing.
    if (chosen.length === 0)
      equal(
        Object.keys(differences)
          .filter((difference) => !heard.has(difference as Difference))
          .join(),
        '',
      );
  },
};
