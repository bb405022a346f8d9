// What the assistant does by the clock.
import { json, Refusal } from '../wire/reply';
import type { Handler } from '../wire/routes';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

interface Timer {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly schedule: object;
  readonly everyMs: number;
  readonly prompt: string;
  readonly summary: string;
  /** What went wrong last time. */
  readonly error?: string;
}

const known: readonly Timer[] = [
  {
    id: 'timer-morning',
    name: '每天早上看订单',
    enabled: true,
    schedule: { kind: 'interval', every: '24h' },
    everyMs: DAY,
    prompt: '看看昨天的订单有没有异常，用三句话告诉我。',
    summary: '昨天 14 单，无异常',
  },
  {
    id: 'timer-week',
    name: 'Weekly tide check',
    enabled: true,
    schedule: { kind: 'calendar', unit: 'week', weekday: 1, time: '08:30' },
    everyMs: 7 * DAY,
    prompt: 'Compare the tide tables with the official ones and list what differs.',
    summary: '212 harbours, none differs',
    error: 'The official tables could not be reached.',
  },
  {
    id: 'timer-tea',
    name: '泡茶提醒',
    enabled: false,
    schedule: { durationMs: 180_000, loop: { mode: 'times', times: 3 } },
    everyMs: 180_000,
    prompt: '提醒我茶泡好了。',
    summary: '已提醒',
  },
];

export function timers(now: () => number): Readonly<Record<string, Handler>> {
  const lastOf = ({ everyMs }: Timer) => Math.floor(now() / everyMs) * everyMs;
  const shown = (timer: Timer) => ({
    id: timer.id,
    name: timer.name,
    enabled: timer.enabled,
    schedule: timer.schedule,
    loopRemaining: timer.enabled ? null : 0,
    lastFiredAt: lastOf(timer),
    nextFireAt: timer.enabled ? lastOf(timer) + timer.everyMs : null,
    runCount: 42,
    payload: { providerId: 'dedide', modelId: 'tidewater-3', thinkingLevel: 'low', prompt: timer.prompt },
  });
  return {
    'GET /agent/timers': () => json({ timers: known.map(shown) }),
    'GET /agent/timers/:id': ({ params }) => {
      const timer = known.find(({ id }) => id === params['id']);
      if (timer === undefined) throw new Refusal(json({ error: { code: 'timer.not_found' } }, 404));
      // Oldest first.
      const runs = [4, 3, 2, 1, 0].map((ago) => ({
        slotId: `${timer.id}-${ago}`,
        firedAt: lastOf(timer) - ago * timer.everyMs,
        ...(ago === 0 && timer.error !== undefined
          ? { status: 'failed', error: timer.error }
          : { status: 'completed', summary: timer.summary }),
      }));
      return json({ timer: shown(timer), runs });
    },
  };
}
