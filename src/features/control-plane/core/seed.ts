// The data that a generation takes over from the one before it: a copy, so that neither can change the other's.
import { codedError } from '../../../../lib/coded-error';
import { ALL_DATA_PATHS } from './state';
import type { RuntimeData } from './state';

const fields = new Set(ALL_DATA_PATHS.map((path) => path.split('.')[0]));

/** Refuses everything that is not plain data of the store. */
export function copyInitialData(seed: Partial<RuntimeData>): Partial<RuntimeData> {
  const unknown = Object.keys(seed).find((field) => !fields.has(field));
  if (unknown !== undefined) throw codedError(`initial_state_unknown_field:${unknown}`);
  return copy(seed, new Set()) as Partial<RuntimeData>;
}

function copy(value: unknown, parents: ReadonlySet<object>): unknown {
  if (typeof value === 'function' || typeof value === 'symbol') throw codedError('initial_state_requires_data');
  if (typeof value !== 'object' || value === null) return value;
  if (parents.has(value)) throw codedError('initial_state_requires_acyclic_data');
  const within = new Set([...parents, value]);
  if (value instanceof Set) return new Set([...value].map((entry) => copy(entry, within)));
  if (Array.isArray(value)) return value.map((entry) => copy(entry, within));
  return copyRecord(value, within);
}

function copyRecord(record: object, parents: ReadonlySet<object>): object {
  const base: unknown = Object.getPrototypeOf(record);
  if (base !== null && base !== Object.prototype) throw codedError('initial_state_requires_plain_data');
  if (Object.getOwnPropertySymbols(record).length > 0) throw codedError('initial_state_requires_data');
  const entries = Object.entries(Object.getOwnPropertyDescriptors(record)).filter(([, { enumerable }]) => enumerable === true);
  return Object.fromEntries(
    entries.map(([key, { get, set, value }]) => {
      if (get !== undefined || set !== undefined) throw codedError('initial_state_accessors_forbidden');
      return [key, copy(value, parents)];
    }),
  );
}
