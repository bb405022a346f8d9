// What people see as one character is painted as one.

/** Scripts whose letters join or stack: a change of colour would tear them apart. */
const JOINED = /[\u0600-\u1cff\ua960-\ua97f\ud7b0-\ud7ff]/;
/** Signs that change the one before them. */
const ADDED = /^(?:\p{M}|\u200d|[\ufe00-\ufe0f]|[\u{1f3fb}-\u{1f3ff}]|[\u{e0020}-\u{e007f}])$/u;
/** Two of them are a flag. */
const HALF_FLAG = /^[\u{1f1e6}-\u{1f1ff}]$/u;

export const isBlank = (unit: string): boolean => /^\s*$/.test(unit);

/** Joined they give the text back. */
export const linkWaveUnits = (text: string): string[] =>
  text.split(/(\s+)/).flatMap((run) => (run === '' ? [] : isBlank(run) || JOINED.test(run) ? [run] : lettersOf(run)));

function lettersOf(run: string): string[] {
  const units: string[] = [];
  let halves = 0;
  for (const sign of run) {
    const last = units.at(-1);
    const joins = ADDED.test(sign) || last?.endsWith('\u200d') === true || (HALF_FLAG.test(sign) && halves % 2 === 1);
    halves = HALF_FLAG.test(sign) ? halves + 1 : 0;
    if (last !== undefined && joins) units[units.length - 1] = last + sign;
    else units.push(sign);
  }
  return units;
}
