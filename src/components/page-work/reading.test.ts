import { expect, it } from 'vitest';
import { wait } from '../../../lib/clock';
import { abortError } from '../../../lib/coded-error';
import { createManualClock } from '../../../lib/manual-clock';
import { createReading } from './reading';

type Step = readonly [at: number, takes: number, answer: string | Error];

/** Reads begin and end as told; the result is all that was shown. */
async function play(steps: readonly Step[], act: (reading: ReturnType<typeof createReading<string>>) => void = () => undefined) {
  const clock = createManualClock();
  const reading = createReading<string>();
  const shown: string[] = [];
  reading.subscribe(() => {
    const { data, error, loading } = reading.answer();
    shown.push(`${data ?? '-'}${error instanceof Error ? `!${error.message}` : ''}${loading ? '…' : ''}`);
  });
  for (const [at, takes, answer] of steps) {
    clock.schedule(() => {
      void reading.read(async () => {
        await wait(clock, takes);
        if (typeof answer === 'string') return answer;
        throw answer;
      });
    }, at);
  }
  clock.schedule(() => {
    act(reading);
  }, 15);
  await clock.advance(1000);
  return shown.join(' ');
}

const cut = abortError('stale_read_cancelled');
const down = new Error('502');

it.each<[what: string, steps: readonly Step[], shown: string]>([
  [
    'a slow service: each newer answer counts, though a later read is under way',
    [
      [1, 20, 'a'],
      [10, 30, 'b'],
    ],
    '-… a… b',
  ],
  [
    'an answer that comes after a newer one',
    [
      [1, 50, 'a'],
      [10, 5, 'b'],
    ],
    '-… b… b',
  ],
  [
    'a failure is gone with the next success, and what was there stays',
    [
      [1, 1, 'a'],
      [20, 1, down],
      [30, 1, 'b'],
    ],
    '-… a a… a!502 a!502… b',
  ],
  [
    'a failure that comes after a newer answer',
    [
      [1, 50, down],
      [10, 5, 'b'],
    ],
    '-… b… b',
  ],
  [
    'a read that is cut off again and again says nothing while something is there',
    [
      [1, 1, 'a'],
      [20, 1, cut],
    ],
    '-… a a… a',
  ],
  ['but offers the way on when nothing is', [[1, 1, cut]], '-… -!stale_read_cancelled'],
])('%s', async (_, steps, shown) => {
  expect(await play(steps)).toBe(shown);
});

it('takes in what an action has brought, and drops what was asked for before', async () => {
  const sent = (reading: ReturnType<typeof createReading<string>>) => {
    reading.change(({ data }) => `${data ?? ''}+sent`);
  };
  expect(
    await play(
      [
        [1, 1, 'a'],
        [10, 20, 'a'],
      ],
      sent,
    ),
  ).toBe('-… a a… a+sent… a+sent');
});

it('asks again when the opening of another session has cut it off', async () => {
  const reading = createReading<string>();
  const answers = [cut, cut, 'there'];
  await reading.read(() => {
    const next = answers.shift();
    return typeof next === 'string' ? Promise.resolve(next) : Promise.reject(cut);
  });
  expect(reading.answer()).toEqual({ data: 'there', error: null, loading: false });
});

it('shows nothing more once its part has left, and begins anew when that comes back', async () => {
  const end = (reading: ReturnType<typeof createReading<string>>) => {
    reading.end();
  };
  expect(
    await play(
      [
        [1, 50, 'a'],
        [30, 5, 'b'],
      ],
      end,
    ),
  ).toBe('-… -… b');
});
