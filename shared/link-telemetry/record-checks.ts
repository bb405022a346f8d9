// Checks of values that come from outside, put together from small ones. The first thing that is wrong is told with its place.
import { isRecord, type JsonRecord } from '../../lib/json';

interface Fault {
  /** From the checked value inwards, such as ".records[0].net.type". */
  readonly path: string;
  readonly error: string;
}

/** Answers what is wrong; nothing when the value is as it should be. `holder` is the object that has it as a field. */
export type Check = (value: unknown, holder?: JsonRecord) => Fault | undefined;

export type Verdict = { readonly ok: true } | ({ readonly ok: false } & Fault);

export const fault = (error: string, path = ''): Fault => ({ path, error });
const inside = (place: string, { path, error }: Fault): Fault => ({ path: place + path, error });

export function judge(check: Check, value: unknown): Verdict {
  const found = check(value);
  return found === undefined ? { ok: true } : { ok: false, ...inside('$', found) };
}

export const anything: Check = () => undefined;

export function text(pattern: RegExp): Check {
  const wrong = fault(`expected string matching ${String(pattern)}`);
  return (value) => (typeof value === 'string' && pattern.test(value) ? undefined : wrong);
}

export function oneOf(choices: readonly string[]): Check {
  const wrong = fault(`expected one of ${choices.join('|')}`);
  return (value) => (typeof value === 'string' && choices.includes(value) ? undefined : wrong);
}

export function integer(least: number, most: number): Check {
  const wrong = fault(`expected integer ${least}..${most}`);
  return (value) => (Number.isInteger(value) && (value as number) >= least && (value as number) <= most ? undefined : wrong);
}

export const flag: Check = (value) => (typeof value === 'boolean' ? undefined : fault('expected boolean'));

export const exactly =
  (expected: number): Check =>
  (value) =>
    value === expected ? undefined : fault(`expected ${expected}`);

export function list(least: number, most: number, each: Check): Check {
  const wrong = fault(`expected array of ${least}..${most}`);
  return (value) => {
    if (!Array.isArray(value) || value.length < least || value.length > most) return wrong;
    for (let index = 0; index < value.length; index++) {
      const found = each(value[index]);
      if (found !== undefined) return inside(`[${index}]`, found);
    }
    return undefined;
  };
}

/** An object with these fields and no others. They are checked in their order, after it is known that none is missing. */
export function fields(checks: Readonly<Record<string, Check>>, required: readonly string[] = []): Check {
  const rows = Object.entries(checks);
  const known = new Set(Object.keys(checks));
  return (value) => {
    if (!isRecord(value)) return fault('expected object');
    // A thousand records are checked at a time: `for in` makes no list for each object.
    for (const name in value) if (!known.has(name)) return fault('unknown field', `.${name}`);
    for (const name of required) if (value[name] === undefined) return fault('required', `.${name}`);
    for (const [name, check] of rows) {
      const found = value[name] === undefined ? undefined : check(value[name], value);
      if (found !== undefined) return inside(`.${name}`, found);
    }
    return undefined;
  };
}

const IPV4 = /(^|[^0-9])(?:\d{1,3}\.){3}\d{1,3}([^0-9]|$)/;
/** Two colons with at most four digits between them, whatever is around them. */
const IPV6 = /:[0-9A-Fa-f]{0,4}:/;

/** Whether a text holds something that looks like a network address. Times of day such as 12:30:45 do too. */
export const containsIpShape = (value: string): boolean => IPV4.test(value) || IPV6.test(value);

/** No text in the value, however deep, may look like a network address. Versions of the app may: they have dots as well. */
export const withoutAddresses: Check = (value) => {
  if (typeof value === 'string') return containsIpShape(value) ? fault('IP-shaped value') : undefined;
  if (typeof value !== 'object' || value === null) return undefined;
  const isList = Array.isArray(value);
  for (const name in value) {
    const found = name === 'app_ver' && !isList ? undefined : withoutAddresses((value as JsonRecord)[name]);
    if (found !== undefined) return inside(isList ? `[${name}]` : `.${name}`, found);
  }
  return undefined;
};
