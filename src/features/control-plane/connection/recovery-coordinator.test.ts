import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { probeBackoffDelay } from './look-again';
import { nearbyCandidate } from './nearby-candidate';
import { RecoveryCoordinator } from './recovery-coordinator';
import type { RecoveryAttempt } from './recovery-coordinator';
import { firstAvailable } from './roads/first-available';

it('runs one attempt at a time, and lets whoever asks for the same join it', async () => {
  const coordinator = new RecoveryCoordinator<string>();
  const attempts: RecoveryAttempt[] = [];
  const work = (answer: string) => (attempt: RecoveryAttempt) => {
    attempts.push(attempt);
    return answer;
  };
  const first = coordinator.run('home', work('first'));
  expect(coordinator.run('home', work('joined'))).toBe(first);
  expect(attempts).toEqual([]);
  await first;
  const second = coordinator.run('home', () => new Promise<string>(() => undefined));
  const third = coordinator.run('home', work('third'), true);
  expect(third).not.toBe(second);
  expect(await third).toBe('third');
  const release = coordinator.detach();
  expect(attempts.map(({ id, signal, isCurrent }) => [id, signal.aborted, isCurrent()])).toEqual([
    [1, true, false],
    [3, false, false],
  ]);
  release();
  expect(attempts[1]?.signal.aborted).toBe(true);
  await expect(coordinator.run('home', () => Promise.reject(new Error('no way')))).rejects.toThrow('no way');
  expect(await coordinator.run('home', work('again'))).toBe('again');
});

it('takes the first way that is there, and waits for a near one only so long', async () => {
  const clock = createManualClock();
  const after = <T>(ms: number, value: T) => new Promise<T>((resolve) => clock.schedule(() => resolve(value), ms));
  const failing = () => Promise.reject(new Error('down'));
  const races = [
    firstAvailable([]),
    firstAvailable([failing(), failing()]),
    firstAvailable([after(9, 'late'), after(5, null), after(7, 'relay'), failing()]),
  ];
  const leaving = new AbortController();
  const wait = (candidate: Promise<string>) => nearbyCandidate(clock, candidate, 10, leaving.signal);
  const near = [wait(after(5, 'lan')), wait(after(11, 'lan')), wait(failing())];
  await clock.advance(20);
  expect(await Promise.all(races)).toEqual([null, null, 'relay']);
  expect(await Promise.all(near)).toEqual(['lan', null, null]);
  const left = wait(after(5, 'lan'));
  leaving.abort();
  expect(await Promise.all([left, wait(Promise.resolve('lan'))])).toEqual([null, null]);
  expect(clock.pending()).toBe(1);
});

it('tries the home network again after 5, 15 and then every 30 minutes', () => {
  expect([0, 1, 2, 3, 7].map((step) => probeBackoffDelay(step) / 60_000)).toEqual([5, 5, 15, 30, 30]);
});
