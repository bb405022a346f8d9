// A mini app's page as the phone's web view would run it, with a document made of data and the test's own clock.
import { Window } from 'happy-dom';
import { runInContext, type Context } from 'node:vm';
import type { Clock } from '../lib/clock';

type PageClock = Pick<Clock, 'schedule' | 'wall'>;

function timersOf({ schedule }: PageClock) {
  const stops = new Map<number, () => void>();
  let last = 0;
  const begin = (run: () => void, ms = 0, again = false, id = ++last) => {
    const turn = () => {
      if (again) begin(run, ms, again, id);
      run();
    };
    stops.set(id, schedule(turn, ms));
    return id;
  };
  const end = (id: number) => stops.get(id)?.();
  return {
    setTimeout: (run: () => void, ms?: number) => begin(run, ms),
    setInterval: (run: () => void, ms?: number) => begin(run, ms, true),
    clearTimeout: end,
    clearInterval: end,
    stopAll() {
      for (const stop of stops.values()) stop();
    },
  };
}

/** An empty document. `hear` gets what its scripts post to the phone. */
export function openWindow(address: string, clock: PageClock, hear?: (text: string) => void) {
  const window = new Window({ url: address });
  const timers = timersOf(clock);
  const phone = hear === undefined ? {} : { ReactNativeWebView: { postMessage: hear } };
  const context = Object.assign(window, timers, phone) as unknown as Context;
  const run = (script: string): unknown => runInContext(script, context);
  Object.assign(run('Date') as object, { now: clock.wall });
  return {
    window,
    /** What a script of the page would see. */
    run,
    /** The process behind it is gone. */
    async end() {
      timers.stopAll();
      await window.happyDOM.close();
    },
  };
}

interface PagePlace {
  readonly address: string;
  readonly fetch: (address: string) => Promise<string | null>;
  /** What `ReactNativeWebView.postMessage` does. */
  readonly post: (text: string) => void;
  readonly clock: PageClock;
}

/** Each call loads another document. */
export async function loadPage({ address, fetch, post, clock }: PagePlace) {
  const html = await fetch(address);
  if (html === null) throw new Error('The page is not there.');
  const { window, run, end } = openWindow(address, clock, post);

  window.document.documentElement.innerHTML = html;
  for (const script of Array.from(window.document.querySelectorAll('script'))) {
    const source = script.getAttribute('src');
    const text = source === null ? script.textContent : await fetch(new URL(source, address).href);
    try {
      run(text ?? '');
    } catch (error) {
      // The scripts behind it run all the same.
      window.dispatchEvent(new window.ErrorEvent('error', { message: String(error) }));
    }
  }
  return {
    run,
    end,
    /** Everything of it is there. From now on the phone may tell it things. */
    finish() {
      window.dispatchEvent(new window.Event('load'));
    },
  };
}
