import type { MouseEvent } from 'react';

/** For a button beside an input: pressing it leaves the focus where it is. */
export const keepFocus = {
  dataSet: { keepsFocus: '' },
  onMouseDown(event: MouseEvent) {
    event.preventDefault();
  },
};

/** Whether it is such a button: the keyboard and a screen reader give it the focus all the same. */
export const keepsFocus = (next: EventTarget | null): next is HTMLElement =>
  next instanceof HTMLElement && next.closest('[data-keeps-focus]') !== null;
