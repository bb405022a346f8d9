// Keeps what one reads in place while things around it change: the rule by which the phone does so.
import { clock } from '../../../platform/clock';
import type { HeldScrollProps } from './held-scroll';
import type { NewestEnd } from './newest-end';

type OnMove = HeldScrollProps['onMove'];

export interface PlaceKeeper {
  /** Puts in place what has moved since the last time, and does so from now on whenever something changes its size. */
  hold(onMove: OnMove): void;
  stop(): void;
}

/** How soon after something has changed its size a scroll may be the browser's own. */
const SOON_MS = 300;
/** How long the list holds still below a finger that may press something, or hold it down. */
const PRESS_MS = 600;
/** What a tap presses hears of it just after the finger has left. */
const TAP_MS = 50;
const KEYS_UP = new Set(['ArrowUp', 'PageUp', 'Home']);

/** However deep it lies: a picture further up in the same message may still grow. */
function firstBeginning(elements: Iterable<Element>, top: number): Element | undefined {
  for (const element of elements) {
    const box = element.getBoundingClientRect();
    if (box.bottom <= top) continue;
    const found = box.top >= top ? element : firstBeginning(element.children, top);
    if (found !== undefined) return found;
  }
  return undefined;
}

export function createPlaceKeeper(scroller: HTMLElement, content: HTMLElement, end: NewestEnd, firstChild: number): PlaceKeeper {
  let onMove: OnMove = () => undefined;
  /** What begins first in sight, and behind it the first children there, in case it goes. */
  let held: { readonly child: Element; readonly top: number }[] = [];
  let size = '';
  let changedAt = 0;
  let fingerAt = 0;
  let isPressed = false;
  let endPress: (() => void) | undefined;
  /** Something has come that the end was not followed to yet. */
  let isBehind = false;
  /** Where it stood last, with what was set here since. The browser tells of that as well, and of the reader a frame late. */
  let place = 0;
  let cancelDoubt: (() => void) | undefined;

  // The browser would put things in place a second time.
  scroller.style.setProperty('overflow-anchor', 'none');

  const note = () => {
    const { top } = scroller.getBoundingClientRect();
    const { top: start } = content.getBoundingClientRect();
    const children = Array.from(content.children).slice(firstChild);
    const first = children.findIndex((child) => child.getBoundingClientRect().bottom > top);
    const near = children.slice(Math.max(0, first), first + 3);
    const begins = firstBeginning(near, top);
    held = (begins === undefined ? near : [begins, ...near]).map((child) => ({ child, top: child.getBoundingClientRect().top - start }));
  };
  const moveToEnd = () => {
    scroller.scrollTop = scroller.scrollHeight;
    place = scroller.scrollTop;
  };
  /** Behind another page it has no size, and stays as it was left. */
  const isAway = () => scroller.clientHeight === 0;
  const hold = () => {
    if (isAway()) return;
    const { scrollHeight, clientHeight, scrollTop } = scroller;
    const mark = held.find(({ child }) => child.isConnected);
    const before = size;
    size = `${scrollHeight} ${clientHeight}`;
    if (size !== before) {
      changedAt = clock.monotonic();
      cancelDoubt?.();
    }
    // Whoever stops near the end is not taken there before something happens.
    isBehind = end.isFollowed() && (isBehind || size !== before);
    if (end.isFollowed()) {
      if (isBehind && !isPressed) {
        isBehind = false;
        if (scrollHeight - clientHeight - scrollTop >= 1) moveToEnd();
      }
    } else if (mark !== undefined) {
      const by = mark.child.getBoundingClientRect().top - content.getBoundingClientRect().top - mark.top;
      if (by !== 0) {
        // Where so much has gone that it could not stay, the browser has moved it up already.
        const isPushed = scrollHeight - clientHeight - scrollTop < 1;
        scroller.scrollTop = (isPushed ? Math.max(place, scrollTop) : scrollTop) + by;
        place += by;
      }
    }
    note();
  };
  const tell = (byReader: boolean) => {
    const { scrollHeight, clientHeight } = scroller;
    onMove({ above: place, below: scrollHeight - clientHeight - place, height: clientHeight }, byReader);
  };
  const read = () => {
    note();
    tell(true);
  };
  const onScroll = () => {
    const { scrollTop } = scroller;
    const before = place;
    if (scrollTop === before) return;
    place = scrollTop;
    cancelDoubt?.();
    if (!end.isFollowed()) read();
    else if (scrollTop < before) {
      // Where rows go and come back, the browser moves it up by itself. A search in the page or a screen reader has no hand either.
      if (clock.monotonic() - changedAt < SOON_MS) moveToEnd();
      else cancelDoubt = clock.schedule(read, SOON_MS);
    }
  };
  // Runs after the layout and before the paint, whoever caused the change.
  const follow = () => {
    hold();
    if (!isAway()) tell(false);
  };
  const sizes = new ResizeObserver(follow);
  sizes.observe(scroller);
  sizes.observe(content);
  scroller.addEventListener('scroll', onScroll, { passive: true });

  const page = scroller.ownerDocument;
  const hands = new AbortController();
  const hear = <Type extends keyof DocumentEventMap>(type: Type, isUpward: (event: DocumentEventMap[Type]) => boolean) => {
    const onHand = (event: DocumentEventMap[Type]) => {
      const isHere = event.target === page.body || scroller.contains(event.target as Node);
      if (isHere && isUpward(event)) end.touched();
    };
    page.addEventListener(type, onHand, { passive: true, signal: hands.signal });
  };
  hear('wheel', ({ deltaY }) => deltaY < 0);
  hear('keydown', ({ key }) => KEYS_UP.has(key));
  // On the list itself there is only its scrollbar.
  hear('pointerdown', ({ target }) => target === scroller);
  const hearFinger = ({ touches: [finger] }: TouchEvent) => {
    const before = fingerAt;
    fingerAt = finger?.clientY ?? 0;
    return fingerAt > before;
  };
  const pressFor = (ms: number) => {
    isPressed = true;
    endPress?.();
    endPress = clock.schedule(() => {
      isPressed = false;
      follow();
    }, ms);
  };
  hear('touchstart', (event) => {
    hearFinger(event);
    pressFor(PRESS_MS);
    return false;
  });
  hear('touchend', () => {
    if (isPressed) pressFor(TAP_MS);
    return false;
  });
  hear('touchmove', hearFinger);
  return {
    hold(listener) {
      onMove = listener;
      hold();
    },
    stop() {
      cancelDoubt?.();
      endPress?.();
      sizes.disconnect();
      scroller.removeEventListener('scroll', onScroll);
      hands.abort();
    },
  };
}
