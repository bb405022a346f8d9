import type { ReactNode, Ref } from 'react';
import type { NewestEnd } from './newest-end';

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
 * A scroll view that stays where it is, whatever comes, goes or grows in it: with the end in place while that is followed, else with
 * the first child in sight. It never shows a frame in which that is out of place.
 */
export interface HeldScrollProps {
  readonly ref?: Ref<HeldScrollRef>;
  readonly end: NewestEnd;
  /** `byReader`: he has moved it; otherwise something has changed its size. */
  readonly onMove: (place: ScrollPlace, byReader: boolean) => void;
  /** Above the first child. It is never what is held in place. */
  readonly above?: ReactNode;
  /** Below the last child. */
  readonly endSpace: number;
  readonly children: ReactNode;
}
