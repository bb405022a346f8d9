import type { ReactNode, Ref } from 'react';

/** How much there is above and below what one sees, and how much one sees. */
export interface ScrollPlace {
  readonly above: number;
  readonly below: number;
  readonly height: number;
}

export interface HeldScrollRef {
  toEnd(animated: boolean): void;
}

/**
 * A scroll view that stays where it is, whatever comes, goes or grows in it: with the end in place while it `follows`, else with
 * the first child in sight. It never shows a frame in which that is out of place.
 */
export interface HeldScrollProps {
  readonly ref?: Ref<HeldScrollRef>;
  readonly follows: boolean;
  /** `scrolled`: somebody moved it; otherwise something has changed its size. Answers whether it follows from now on. */
  readonly onMove: (place: ScrollPlace, scrolled: boolean) => boolean;
  /** Below the last child. */
  readonly endSpace: number;
  readonly children: ReactNode;
}
