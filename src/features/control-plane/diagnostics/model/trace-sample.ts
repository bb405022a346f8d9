// What a tester sees of one attempt to connect: a few moments of it, in numbers and flags. A sample that is not exactly of this
// shape is dropped, so that nothing of the user's can slip in.
import { fieldsOf, isFlag, isNumber, isWhole, isWholeUpTo, type JsonRecord, orMissing } from '../../../../../lib/json';

const stages = ['attempt', 'seed', 'facts', 'flush', 'ack', 'cursor', 'settled', 'accepted'] as const;
export type TraceStage = (typeof stages)[number];

interface TraceSample extends JsonRecord {
  readonly stage: TraceStage;
}

export interface TraceObservation {
  readonly version: 1;
  readonly samples: readonly TraceSample[];
  /** How many had to make room. */
  readonly dropped: number;
}

const MAX_SAMPLES = 8;
const MAX_LENGTH = 4096;
/** These tell how it began and how it ended. */
const keptStages: readonly TraceStage[] = ['attempt', 'settled', 'accepted'];

type Check = (value: unknown) => boolean;

const isTrue: Check = (value) => value === true;

/** The named fields and no others; undefined when one of them is not as it has to be. */
function pick(value: unknown, checks: Readonly<Record<string, Check>>): JsonRecord | undefined {
  const fields = fieldsOf(value);
  const names = Object.keys(checks);
  if (!names.every((name) => checks[name]?.(fields[name]) === true)) return undefined;
  return Object.fromEntries(names.filter((name) => fields[name] !== undefined).map((name) => [name, fields[name]]));
}

const outer = { connection: isWholeUpTo(3), health: isWholeUpTo(2), sync: isWholeUpTo(4) };
const ownerFence = { owner: isTrue, epoch: isTrue, active: isTrue, episode: isTrue, root: isTrue };
const fenceOf = (sourceBound: boolean) => {
  const source = sourceBound ? isTrue : isFlag;
  const line = sourceBound ? isTrue : orMissing(isFlag);
  return { ...ownerFence, source, cursor: line, consumer: line, scope: line, bootstrap: orMissing(isFlag), request: orMissing(isFlag) };
};
const core = {
  cursor: isWhole,
  head: isWhole,
  pending: isWhole,
  unknown: isWhole,
  connection: isWhole,
  resync: isWhole,
  degraded: isFlag,
  boot: isFlag,
  untrusted: isFlag,
  barrier: isFlag,
  required: orMissing(isWhole),
};
const wallBudget = { observedAt: isWhole, deadlineAt: isWhole, remainingMs: isWhole, aborted: isFlag, expired: isFlag };
const monotonicBudget = {
  observedAt: isNumber,
  deadlineAt: isNumber,
  remainingMs: isNumber,
  aborted: isFlag,
  expired: isFlag,
  clock: (value: unknown) => value === 'monotonic',
  monotonicObservedAt: isNumber,
  monotonicDeadlineAt: isNumber,
};

function cleanBudget(value: unknown): JsonRecord | undefined {
  const isMonotonic = fieldsOf(value)['clock'] === 'monotonic';
  const budget = pick(value, isMonotonic ? monotonicBudget : wallBudget);
  const [at, end] = isMonotonic ? ['monotonicObservedAt', 'monotonicDeadlineAt'] : ['observedAt', 'deadlineAt'];
  const left = Number(budget?.[end]) - Number(budget?.[at]);
  return budget?.['remainingMs'] === Math.max(0, left) && budget['expired'] === left <= 0 ? budget : undefined;
}

/** Undefined for anything that is not wholly a sample. */
export function cleanSample(stage: TraceStage, value: unknown): TraceSample | undefined {
  const fields = fieldsOf(value);
  const facts = pick(fields, {
    at: isWhole,
    role: (role) => ['attempt', 'stream', 'snapshot', 'ordinary'].includes(role as string),
    sourceBound: isFlag,
    site: orMissing(isWholeUpTo(4)),
    result: orMissing(isFlag),
    failed: orMissing(isFlag),
    publicationCurrent: orMissing(isFlag),
    receiptBootScopeMatchesCore: orMissing(isFlag),
    cutSeq: orMissing(isWhole),
    receiptSeq: orMissing(isWhole),
  });
  const parts: Record<string, JsonRecord | undefined> = {
    outer: pick(fields['outer'], outer),
    fence: pick(fields['fence'], fenceOf(fields['sourceBound'] === true)),
  };
  if (fields['budget'] !== undefined) parts['budget'] = cleanBudget(fields['budget']);
  if (fields['core'] !== undefined) parts['core'] = pick(fields['core'], core);
  if (facts === undefined || Object.values(parts).includes(undefined)) return undefined;
  return { stage, ...facts, ...parts };
}

/** Older samples make room, except those that tell the beginning and the end. Undefined when there is none to be had. */
export function addSample(before: TraceObservation | undefined, sample: TraceSample): TraceObservation | undefined {
  let observation: TraceObservation = {
    version: 1,
    samples: [...(before?.samples ?? []), sample],
    dropped: before?.dropped ?? 0,
  };
  while (observation.samples.length > MAX_SAMPLES || JSON.stringify(observation).length > MAX_LENGTH) {
    const oldest = observation.samples.findIndex(({ stage }) => !keptStages.includes(stage));
    if (oldest === -1) return undefined;
    observation = { ...observation, samples: observation.samples.filter((_, place) => place !== oldest), dropped: observation.dropped + 1 };
  }
  return observation;
}
