// Keeps what one reads in place while things around it change: the rule by which the phone does so.
import type { HeldScrollProps } from './held-scroll';

type OnMove = HeldScrollProps['onMove'];

export interface PlaceKeeper {
  /** Puts in place what has moved since the last time, and does so from now on whenever something changes its size. */
  hold(follows: boolean, onMove: OnMove): void;
  stop(): void;
}

export function createPlaceKeeper(scroller: HTMLElement, content: HTMLElement): PlaceKeeper {
  let follows = true;
  let onMove: OnMove = () => follows;
  /** The first child in sight and the next ones, in case it goes. */
  let held: { readonly child: Element; readonly top: number }[] = [];
  let size = '';

  // The browser would put things in place a second time.
  scroller.style.setProperty('overflow-anchor', 'none');

  const note = () => {
    const { top } = scroller.getBoundingClientRect();
    const { top: start } = content.getBoundingClientRect();
    const children = Array.from(content.children);
    const first = children.findIndex((child) => child.getBoundingClientRect().bottom > top);
    held = children.slice(Math.max(0, first), first + 3).map((child) => ({ child, top: child.getBoundingClientRect().top - start }));
  };
  const hold = () => {
    const { scrollHeight, clientHeight, scrollTop } = scroller;
    const mark = held.find(({ child }) => child.isConnected);
    const before = size;
    size = `${scrollHeight} ${clientHeight}`;
    if (follows) {
      // Whoever stops near the end is not taken there before something happens.
      if (size !== before && scrollHeight - clientHeight - scrollTop >= 1) scroller.scrollTop = scrollHeight;
    } else if (mark !== undefined) {
      const by = mark.child.getBoundingClientRect().top - content.getBoundingClientRect().top - mark.top;
      if (by !== 0) scroller.scrollTop = scrollTop + by;
    }
    note();
  };
  const tell = (scrolled: boolean) => {
    const { scrollHeight, clientHeight, scrollTop } = scroller;
    return onMove({ above: scrollTop, below: scrollHeight - clientHeight - scrollTop, height: clientHeight }, scrolled);
  };
  const onScroll = () => {
    note();
    follows = tell(true);
  };
  // Runs after the layout and before the paint, whoever caused the change.
  const sizes = new ResizeObserver(() => {
    hold();
    tell(false);
  });
  sizes.observe(scroller);
  sizes.observe(content);
  scroller.addEventListener('scroll', onScroll, { passive: true });
  return {
    hold(nowFollows, listener) {
      follows = nowFollows;
      onMove = listener;
      hold();
    },
    stop() {
      sizes.disconnect();
      scroller.removeEventListener('scroll', onScroll);
    },
  };
}
