import { expect, it } from 'vitest';
import { runsOf, scheduleSummary, timersOf, fmtTime } from './timer-records';

it.each<[schedule: unknown, text: string, loopRemaining?: unknown]>([
  [null, '未配置周期'],
  [{ kind: 'interval', every: '1h' }, '每小时'],
  [{ kind: 'interval', every: '12h' }, '每 12 小时'],
  [{ kind: 'interval', every: '24h' }, '每天'],
  [{ kind: 'calendar', unit: 'week', weekday: 1, time: '09:00' }, '每周一 09:00'],
  [{ kind: 'calendar', unit: 'week', time: '09:00' }, '每周日 09:00'],
  [{ kind: 'calendar', time: '07:30' }, '每月 1 日 07:30'],
  [{ durationMs: 5_400_000 }, '倒计时 90 分钟'],
  [{ durationMs: 7_200_000, loop: { mode: 'repeat' } }, '倒计时 2 小时 · 持续循环'],
  [{ durationMs: 20_000 }, '倒计时'],
  [{ durationMs: 30_000, loop: { mode: 'repeat', times: 3 } }, '倒计时 1 分钟 · 循环 3 次 · 剩 2 次', 2],
  [{ durationMs: NaN, loop: { mode: 'repeat', times: 3 } }, '倒计时 · 循环 3 次'],
])('%j is "%s"', (schedule, text, loopRemaining) => {
  expect(scheduleSummary(schedule, loopRemaining)).toBe(text);
});

it('shows the last five runs, the newest first, and leaves out what has no id', () => {
  const runs = [1, 2, 3, 4, 5, 6, 7].map((summary) => ({ status: 'completed', summary: `run ${summary}` }));
  expect(runsOf(runs).map(({ outcome }) => outcome.slice(-1))).toEqual(['7', '6', '5', '4', '3']);
  expect(timersOf([{ name: 'nobody' }, { id: 'a', payload: { modelId: 'm', thinkingLevel: 'low' } }])).toMatchObject([
    { id: 'a', model: '/m · 推理 low', next: '—' },
  ]);
  expect(fmtTime(new Date(2027, 0, 2, 8, 5).getTime())).toBe('1-02 08:05');
});
