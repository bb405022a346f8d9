// The computer's timers as it tells of them, unchecked until here, in the words in which they are shown.
import { fieldsOf, isNumber, isText, isTime, numberOr, textOr } from '../../../lib/json';
import { formatClock, twoDigits } from '../../../lib/time-text';
import { timerTexts as texts } from './texts';

export interface Timer {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly schedule: string;
  readonly next: string;
  readonly last: string;
  readonly runCount: number;
  /** "" when the task does not name one. */
  readonly model: string;
  readonly prompt: string;
}

interface TimerRun {
  readonly time: string;
  readonly outcome: string;
}

export function fmtTime(at: unknown): string {
  const time = isText(at) ? Date.parse(at) : at;
  if (!isTime(time)) return texts.noTime;
  const date = new Date(time);
  return `${date.getMonth() + 1}-${twoDigits(date.getDate())} ${formatClock(date)}`;
}

function countdownText(schedule: unknown, loopRemaining: unknown): string {
  const { durationMs, loop } = fieldsOf(schedule);
  const { mode, times } = fieldsOf(loop);
  const minutes = isNumber(durationMs) ? Math.round(durationMs / 60_000) : 0;
  const duration = minutes <= 0 ? '' : minutes % 60 === 0 ? texts.hours(minutes / 60) : texts.minutes(minutes);
  if (mode !== 'repeat') return texts.countdown + duration;
  if (!isNumber(times)) return texts.countdown + duration + texts.endless;
  const left = Number.isSafeInteger(loopRemaining) ? texts.left(loopRemaining as number) : '';
  return texts.countdown + duration + texts.loops(times) + left;
}

export function scheduleSummary(schedule: unknown, loopRemaining?: unknown): string {
  if (schedule === undefined || schedule === null) return texts.noSchedule;
  const { kind, every, unit, weekday, monthday, time: clockTime } = fieldsOf(schedule);
  const time = textOr(clockTime, '');
  if (kind === 'interval') return every === '1h' ? texts.hourly : every === '12h' ? texts.halfDaily : texts.daily;
  if (kind !== 'calendar') return countdownText(schedule, loopRemaining);
  if (unit !== 'week') return texts.monthly(numberOr(monthday, 1), time);
  return texts.weekly(texts.weekdays.at(numberOr(weekday, 0) % 7) ?? '', time);
}

export function timerOf(value: unknown): Timer | null {
  const { id, name, enabled, schedule, loopRemaining, nextFireAt, lastFiredAt, runCount, payload } = fieldsOf(value);
  if (!isText(id)) return null;
  const { providerId, modelId, thinkingLevel, prompt } = fieldsOf(payload);
  const thinking = isText(thinkingLevel) && thinkingLevel !== '' ? texts.thinking(thinkingLevel) : '';
  return {
    id,
    name: textOr(name, ''),
    enabled: enabled === true,
    schedule: scheduleSummary(schedule, loopRemaining),
    next: fmtTime(nextFireAt),
    last: fmtTime(lastFiredAt),
    runCount: numberOr(runCount, 0),
    model: isText(modelId) && modelId !== '' ? `${textOr(providerId, '')}/${modelId}${thinking}` : '',
    prompt: textOr(prompt, ''),
  };
}

export const timersOf = (list: readonly unknown[]): readonly Timer[] => list.flatMap((value) => timerOf(value) ?? []);

const SHOWN_RUNS = 5;

/** The newest first; the computer tells them the other way round. */
export const runsOf = (list: readonly unknown[]): readonly TimerRun[] =>
  list
    .slice(-SHOWN_RUNS)
    .reverse()
    .map((value) => {
      const { firedAt, status, error, summary } = fieldsOf(value);
      const more = [error, summary].filter((part) => isText(part) && part !== '');
      return { time: fmtTime(firedAt), outcome: [textOr(status, ''), ...more].join(' · ') };
    });
