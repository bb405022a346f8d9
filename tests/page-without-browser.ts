// A mini app's page as the phone's web view would run it, with a document made of data and the test's own clock.
import { runInContext, type Context } from 'node:vm';
import { Window } from 'happy-dom';
import type { Clock } from '../lib/clock';
import type { OpenApp } from '../src/features/mini-apps/open-app';
import type { createMemorySites } from '../src/platform/sites/memory';

function timersOf({ schedule }: Pick<Clock, 'schedule'>) {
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

/** Loads what lies at the app's address, as often as it is asked for: each is a document of its own. */
export async function loadPage(app: OpenApp, sites: Pick<ReturnType<typeof createMemorySites>, 'fetch'>, clock: Pick<Clock, 'schedule'>) {
  const { origin } = app.facts.getState();
  if (origin === null) throw new Error('The app has no page.');
  const address = `${origin}/index.html`;
  const html = await sites.fetch(address);
  if (html === null) throw new Error('The page is not there.');
  const window = new Window({ url: address });
  const timers = timersOf(clock);
  const context = Object.assign(window, timers, { ReactNativeWebView: { postMessage: app.hear } }) as unknown as Context;
  const run = (script: string): unknown => runInContext(script, context);
  app.attach({ run: (script) => void run(script) });

  window.document.documentElement.innerHTML = html;
  for (const script of Array.from(window.document.querySelectorAll('script'))) {
    const source = script.getAttribute('src');
    const text = source === null ? script.textContent : await sites.fetch(new URL(source, address).href);
    try {
      run(text ?? '');
    } catch (error) {
      // The scripts behind it run all the same.
      window.dispatchEvent(new window.ErrorEvent('error', { message: String(error) }));
    }
  }
  window.dispatchEvent(new window.Event('load'));
  return {
    /** What a script of the page would see. */
    see: (expression: string): unknown => run(expression),
    press(button: string) {
      const found = Array.from(window.document.querySelectorAll('button')).find(({ textContent }) => textContent === button);
      if (found === undefined) throw new Error(`There is no button "${button}".`);
      found.click();
    },
    /** The process behind it is gone. */
    async end() {
      timers.stopAll();
      await window.happyDOM.close();
    },
  };
}
