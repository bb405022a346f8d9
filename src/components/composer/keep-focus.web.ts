import type { MouseEvent } from 'react';

/** For a button beside an input: pressing it leaves the focus where it is. */
export const keepFocus = {
  onMouseDown(event: MouseEvent) {
    event.preventDefault();
  },
};
