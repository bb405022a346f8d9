import { expect, it } from 'vitest';
import { CAPABILITY_CONTRACT, CAPABILITY_PARTICIPANTS, cloudIndependent } from './capabilities';
import { decodeCapabilityFixture, negotiateCombination } from './capability-fixture';
import { acceptFrameGeneration, replayCut } from './log-frames';

const all = Object.fromEntries(Object.keys(CAPABILITY_PARTICIPANTS).map((name) => [name, true]));
const fixture = {
  contract: CAPABILITY_CONTRACT,
  version: 1,
  capabilities: { later: {} },
  profiles: {
    app: { role: 'phone', capabilities: all },
    engine: { role: 'pc', capabilities: { ...all, own: true } },
    cloud: { role: 'control', capabilities: { ...all, turnTls: false } },
  },
  combinations: Array.from({ length: 8 }, (_, index) => ({ id: `c${index}`, phone: 'app', pc: 'engine', control: 'cloud', expect: {} })),
};

it('puts in force what every participant declares', () => {
  const decoded = decodeCapabilityFixture(fixture);
  const result = negotiateCombination(decoded, 'c0');
  expect(Object.keys(result.effective).filter((name) => result.effective[name] !== true)).toEqual(['later', 'turnTls']);
  expect(result).toMatchObject({ unknownDeclared: ['own'], vetoedBy: { later: ['control'], turnTls: ['control'], trickle: [] } });
  const other = negotiateCombination(decoded, 'c0', { participantVersions: { pc: 2 } });
  expect([other.legacyFallback, Object.values(other.effective).includes(true)]).toEqual([true, false]);
  expect(['dcChunks', 'turnTls', 'constructor'].map(cloudIndependent)).toEqual([true, false, false]);

  const seven = { ...fixture, combinations: fixture.combinations.slice(1) };
  const nameless = { ...fixture, combinations: fixture.combinations.map((combination) => ({ ...combination, pc: 'none' })) };
  expect(() => decodeCapabilityFixture(seven)).toThrow('exactly the eight compatibility combinations are required');
  expect(() => decodeCapabilityFixture(nameless)).toThrow(new TypeError('combination c0 references unknown profile none'));
});

it('tells live frames of the log from repeated and foreign ones', () => {
  const log = { logEpoch: 'e', replayHighWater: 15, generation: 2 };
  const cuts = [10, 12, 16].map((seq) => replayCut(log, { logEpoch: 'e', seq }, 10));
  expect([...cuts, replayCut(log, { logEpoch: 'f', seq: 12 }, 10)]).toEqual(['reject-behind', 'replay', 'live', 'reject-epoch']);
  const frames = [{ generation: 1 }, { generation: 2 }, { logEpoch: 'f' }, {}];
  expect(frames.map((frame) => acceptFrameGeneration(log, { seq: 1, ...frame }))).toEqual([false, true, false, true]);
});
