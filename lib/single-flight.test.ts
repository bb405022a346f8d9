import { expect, it } from 'vitest';
import { createSingleFlight } from './single-flight';

it('starts once for all who ask, and lets each leave alone', async () => {
  const flights = createSingleFlight<string>({ abortWhenLeft: true });
  const signals: AbortSignal[] = [];
  const answers: ((value: number) => void)[] = [];
  const start = (signal: AbortSignal) => {
    signals.push(signal);
    return new Promise<number>((resolve) => answers.push(resolve));
  };
  const impatient = new AbortController();
  const first = flights.join('a', start, impatient.signal);
  const second = flights.join('a', start);
  impatient.abort(new Error('gone'));
  await expect(first).rejects.toThrow('gone');
  expect([signals.length, signals[0]?.aborted]).toEqual([1, false]);
  answers[0]?.(7);
  expect(await second).toBe(7);
  expect(flights.has('a')).toBe(false);

  const only = new AbortController();
  const left = flights.join('a', start, only.signal);
  await Promise.resolve();
  only.abort();
  await expect(left).rejects.toMatchObject({ name: 'AbortError' });
  expect([signals[1]?.aborted, flights.has('a')]).toEqual([true, false]);
});
