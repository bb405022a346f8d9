import { expect, it } from 'vitest';
import { HOUR } from '../../../lib/clock';
import { summaryFrom, type FailureSummary } from './failure-summary';

function week(from: number, count: number): FailureSummary {
  const first = Math.floor(from / HOUR) * HOUR;
  const hours = Array.from({ length: count }, (_, at) => ({
    hour: first + at * HOUR,
    attempts: at === 5 ? 3 : 0,
    failures: at === 5 ? 1 : 0,
  }));
  return { from, to: from + 168 * HOUR, attempts: 3, failures: 1, hours };
}

it('takes a week whose hours are complete and add up, and nothing else', () => {
  const full = week(1000 * HOUR, 168);
  const later = week(1000.5 * HOUR, 169);
  expect([summaryFrom(full), summaryFrom(later)]).toEqual([full, later]);

  const withHour = (change: object | null) => ({
    ...full,
    hours: full.hours.map((slot, at) => (at === 5 ? change && { ...slot, ...change } : slot)),
  });
  const wrong = {
    nothing: null,
    'a longer week': { ...full, to: full.to + 1 },
    'an hour too few': week(1000.5 * HOUR, 168),
    'another sum of attempts': { ...full, attempts: 4 },
    'another sum of failures': { ...full, failures: 0 },
    'a missing hour': withHour(null),
    'an hour at another time': withHour({ hour: 1005 * HOUR + 1 }),
    'more failures than attempts': { ...withHour({ failures: 4 }), failures: 4 },
  };
  const taken = Object.entries(wrong).filter(([, value]) => summaryFrom(value) !== null);
  expect(taken.map(([name]) => name)).toEqual([]);
});
