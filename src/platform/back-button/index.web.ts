// The browser tells of a step back only after it was taken. So the step is taken forward again, and the router hears of neither.
// On the first page of all there is nothing to step back to: home lies beneath that page, where browsers tell of it.
import { useEffect, useEffectEvent } from 'react';
import { clock } from '../clock';
import type { GoBeyondLoad, UseBackButton } from './port';

const takers: (() => void)[] = [];
/** The step back that is taken forward again. Whoever takes it may go somewhere else, so they hear of it where they were. */
let returning: (() => void) | undefined;
/** The app itself leaves a page: nobody has pressed the button, and what stands in front of the page stays. */
let isLeaving = false;
const LEAVING_MS = 100;

const goAnywhere = window.history.go.bind(window.history);
/** The page of a mini app may have gone on by itself: those steps lie above the app's own, and are the mini app's. */
const go = (steps = 0) => {
  const { navigation } = window as Partial<Window>;
  const target = navigation?.entries()[(navigation.currentEntry?.index ?? NaN) + steps];
  if (navigation === undefined || target === undefined || steps === 0) goAnywhere(steps);
  else navigation.traverseTo(target.key).finished?.catch(() => undefined);
};
window.history.go = (steps) => {
  isLeaving = true;
  // Where there was nowhere to go to, the browser tells of nothing.
  clock.schedule(() => {
    isLeaving = false;
  }, LEAVING_MS);
  go(steps);
};

window.addEventListener(
  'popstate',
  (event) => {
    if (isLeaving) {
      isLeaving = false;
      return;
    }
    const taken = returning;
    returning = taken === undefined ? takers.at(-1) : undefined;
    if (taken === undefined && returning === undefined) return;
    event.stopImmediatePropagation();
    if (taken === undefined) window.history.forward();
    else taken();
  },
  { capture: true },
);

/** Otherwise the button would leave the app, whatever is open on its first page. */
function putHomeBeneath(): void {
  if (!('navigation' in window)) return;
  const { history, location, navigation } = window;
  const at = navigation.currentEntry?.index ?? -1;
  if (at < 0 || navigation.entries()[at - 1]?.sameDocument === true) return;
  const { state } = history;
  const { href } = location;
  history.replaceState(null, '', '/');
  history.pushState(state, '', href);
  loadedAt = at + 1;
}

/** What lies before this entry the app has not led to: the browser knows the way, the router does not. */
let loadedAt = 'navigation' in window ? (window.navigation.currentEntry?.index ?? -1) : -1;

export const goBeyondLoad: GoBeyondLoad = () => {
  if (!('navigation' in window)) return false;
  const { navigation, history } = window;
  const entries = navigation.entries();
  const at = navigation.currentEntry?.index ?? -1;
  const here = entries[at]?.url;
  const before = entries.findLastIndex(({ index, url }) => index < at && url !== here);
  if (at > loadedAt || entries[before]?.sameDocument !== true) return false;
  history.go(before - at);
  return true;
};

export const useBackButton: UseBackButton = (onBack) => {
  const take = useEffectEvent(() => onBack?.());
  const taken = onBack !== undefined;
  useEffect(() => {
    if (!taken) return undefined;
    const taker = () => {
      take();
    };
    takers.push(taker);
    putHomeBeneath();
    return () => {
      takers.splice(takers.indexOf(taker), 1);
    };
  }, [taken]);
};

/** The browser's own button does it by itself. */
export const leaveApp: (() => void) | undefined = undefined;
