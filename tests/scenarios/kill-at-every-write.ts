import { createStorageProcess, type StorageCall, type StorageFault } from '../../src/platform/storage-faults';
import { killWhileSaving } from '../browser/kill-while-saving';
import { planSteps, playSteps } from '../promises/saved-state';
import type { Scenario } from './scenario';

interface Moment {
  readonly name: string;
  readonly kind: StorageCall['kind'];
  readonly fault: StorageFault;
  /** Whether all later calls fail too. */
  readonly lasting: boolean;
}

const moments: readonly Moment[] = [
  { name: 'the app ends before write', kind: 'change', fault: 'end-before', lasting: false },
  { name: 'the app ends after write', kind: 'change', fault: 'end-after', lasting: false },
  { name: 'storage refuses write', kind: 'change', fault: 'fail', lasting: false },
  { name: 'storage refuses everything from write', kind: 'change', fault: 'fail', lasting: true },
  { name: 'storage fails at read', kind: 'read', fault: 'fail', lasting: false },
];

/** Lets the fault hit the first call, then the second, until the steps finish untouched. Answers how many calls there were. */
async function atEveryCall(seed: number, length: number, { name, kind, fault, lasting }: Moment): Promise<number> {
  const steps = planSteps(seed, length);
  for (let target = 1; ; target++) {
    let hits = 0;
    const process = createStorageProcess((call) => {
      const isHit = call.kind === kind && (lasting ? call.number >= target : call.number === target);
      if (!isHit) return undefined;
      hits++;
      return fault;
    });
    try {
      await playSteps(steps, seed, process);
    } catch (cause) {
      throw new Error(`Seed ${seed}: ${name} ${target}`, { cause });
    }
    if (hits === 0) return target - 1;
  }
}

export const scenario: Scenario = {
  about: 'ends the app, or fails its storage, at every single write, and kills a browser 50 times: nothing saved is lost or mixed',
  async run({ say, words }) {
    const [seeds = 1, kills = 50] = words.map(Number);
    for (let seed = 1; seed <= seeds; seed++) {
      for (const moment of moments) say(`seed ${seed}: ${moment.name} 1 to ${await atEveryCall(seed, 6, moment)}: as promised`);
    }
    // As a test, this runs beside the browser tests, which kill one a few times themselves.
    if (process.env['VITEST'] === undefined)
      say(`${kills} kills of a browser: all ${await killWhileSaving(kills)} confirmed saves were there`);
  },
};
