// What the assistant does by the clock.
import { DAY, HOUR } from '../../lib/clock';
import { json, Refusal } from '../wire/reply';
import type { Handler } from '../wire/routes';

/** The moment at which a timer fires that many turns after the last one. */
type Turns = (now: number, turns: number) => number;

/**
 * Firings lie on whole multiples of `ms` since the epoch, not on the time the timer was made.
 * Every two hours at 09:15 UTC, 0 turns gives 08:00 and 1 gives 10:00. A moment exactly on a
 * multiple counts as already fired.
 */
const every =
  (ms: number): Turns =>
  (now, turns) =>
    (Math.floor(now / ms) + turns) * ms;

/**
 * `momentOf` names the firing in the local week or month of today, moved by that many periods.
 * Days and months out of range are fine, since `Date` carries them over into the next or previous
 * month or year.
 */
const byCalendar =
  (momentOf: (today: Date, turns: number) => Date): Turns =>
  (now, turns) => {
    const at = (turn: number) => momentOf(new Date(now), turn).getTime();
    // While this period's firing is still ahead, the last one belongs to the period before, so the
    // count moves back by one. For the third of the month, asked on the second, 0 turns gives last
    // month's and 1 gives tomorrow's.
    return at(at(0) > now ? turns - 1 : turns);
  };

interface Timer {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  /**
   * Only passed on to the phone. The times come from `fires`, so a change to one needs the same
   * change in the other.
   */
  readonly schedule: object;
  readonly fires: Turns;
  readonly prompt: string;
  readonly summary: string;
  /** How often it still repeats. */
  readonly left?: number;
  /** What went wrong last time. */
  readonly error?: string;
}

const known: readonly Timer[] = [
  {
    id: 'timer-morning',
    name: '每天早上看订单',
    enabled: true,
    schedule: { kind: 'interval', every: '24h' },
    fires: every(DAY),
    prompt: '看看昨天的订单有没有异常，用三句话告诉我。',
    summary: '昨天 14 单，无异常',
  },
  {
    id: 'timer-week',
    name: 'Weekly tide check',
    enabled: true,
    schedule: { kind: 'calendar', unit: 'week', weekday: 1, time: '08:30' },
    fires: byCalendar((day, weeks) => new Date(day.getFullYear(), day.getMonth(), day.getDate() - day.getDay() + 1 + 7 * weeks, 8, 30)),
    prompt: 'Compare the tide tables with the official ones and list what differs.',
    summary: '212 harbours, none differs',
    error: 'The official tables could not be reached.',
  },
  {
    id: 'timer-tea',
    name: '泡茶提醒',
    enabled: false,
    schedule: { durationMs: 5_400_000, loop: { mode: 'repeat', times: 12 } },
    fires: every(5_400_000),
    prompt: '提醒我茶泡好了。',
    summary: '已提醒',
    left: 5,
  },
  {
    id: 'timer-stretch',
    name: '起来走走',
    enabled: true,
    schedule: { durationMs: 2 * HOUR, loop: { mode: 'repeat' } },
    fires: every(2 * HOUR),
    prompt: '提醒我离开屏幕走几步。',
    summary: '已提醒',
  },
  {
    id: 'timer-books',
    name: '月初对账',
    enabled: true,
    schedule: { kind: 'calendar', unit: 'month', monthday: 3, time: '07:30' },
    fires: byCalendar((day, months) => new Date(day.getFullYear(), day.getMonth() + months, 3, 7, 30)),
    prompt: '把上个月的流水和发票对一遍，列出对不上的。',
    summary: '全部对上',
  },
];

export function createTimers(now: () => number) {
  // Replaced as a whole by `crowd` and read anew on each request, so the routes see the switch at
  // once.
  let all = known;
  const shown = (timer: Timer) => ({
    id: timer.id,
    name: timer.name,
    enabled: timer.enabled,
    schedule: timer.schedule,
    loopRemaining: timer.left ?? null,
    lastFiredAt: timer.fires(now(), 0),
    nextFireAt: timer.enabled ? timer.fires(now(), 1) : null,
    runCount: 42,
    payload: { providerId: 'dedide', modelId: 'tidewater-3', thinkingLevel: 'low', prompt: timer.prompt },
  });
  const routes: Readonly<Record<string, Handler>> = {
    'GET /agent/timers': () => json({ timers: all.map(shown) }),
    'GET /agent/timers/:id': ({ params }) => {
      // While the crowd is on, ids carry a place at their end, so the plain ones are not found.
      const timer = all.find(({ id }) => id === params['id']);
      if (timer === undefined) throw new Refusal(json({ error: { code: 'timer.not_found' } }, 404));
      // Oldest first.
      const runs = [6, 5, 4, 3, 2, 1, 0].map((ago) => ({
        slotId: `${timer.id}-${ago}`,
        firedAt: timer.fires(now(), -ago),
        ...(ago === 0 && timer.error !== undefined
          ? { status: 'failed', error: timer.error }
          : { status: 'completed', summary: timer.summary }),
      }));
      // Seven runs, reckoned back from the present. Only the newest can show the timer's error.
      return json({ timer: shown(timer), runs });
    },
  };
  return {
    routes,
    /** 120 of them, or the few that were there. */
    crowd() {
      // The remainder walks through the five timers again and again, 24 copies of each.
      const many = Array.from({ length: 120 }, (_, place) => known[place % known.length] as Timer);
      // Comparing with `known` itself makes this a toggle. The place keeps the copied ids
      // distinct.
      all =
        all === known ? many.map((timer, place) => ({ ...timer, id: `${timer.id}-${place}`, name: `${timer.name} ${place + 1}` })) : known;
    },
  };
}
