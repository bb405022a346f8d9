/** What a reader would have seen, frame by frame. */
export interface SeenFrames {
  /** Frames that did not come in time. */
  readonly lost: number;
  /** Tasks over 50 ms. */
  readonly long: number;
  /** Frames without any text. */
  readonly blank: number;
  /** Frames in which the text moved up although one scrolls towards the top. */
  readonly backward: number;
}

const FRAME_MS = 1000 / 60;

/** Runs on the page. The result goes on changing. To look at the texts takes time of its own. */
export function watchFrames(looksAtTexts: boolean): SeenFrames {
  const seen = { lost: 0, long: 0, blank: 0, backward: 0 };
  new PerformanceObserver((list) => (seen.long += list.getEntries().length)).observe({ entryTypes: ['longtask'] });
  let last = performance.now();
  let mark: Element | undefined;
  let top = 0;
  const look = (now: number) => {
    seen.lost += Math.max(0, Math.round((now - last) / FRAME_MS) - 1);
    last = now;
    if (looksAtTexts) lookAtTexts();
    requestAnimationFrame(look);
  };
  const lookAtTexts = () => {
    const places = Array.from(document.querySelectorAll('#root [dir=auto]'), (text) => ({ text, top: text.getBoundingClientRect().top }));
    const shown = places.filter((place) => place.top > 0 && place.top < 700);
    if (shown.length === 0) seen.blank++;
    const known = places.find(({ text }) => text === mark);
    if (known !== undefined && known.top < top - 2) seen.backward++;
    const next = known !== undefined && known.top < 700 ? known : shown[0];
    [mark, top] = [next?.text, next?.top ?? 0];
  };
  requestAnimationFrame(look);
  return seen;
}
