import type { MouseEvent } from 'react';
import type { GestureResponderEvent } from 'react-native';

/** For a button beside an input: pressing it leaves the focus where it is. */
export const keepFocus = {
  dataSet: { besideInput: '' },
  onMouseDown(event: MouseEvent) {
    event.preventDefault();
  },
};

/** Whether it is such a button. */
export const isBesideInput = (next: EventTarget | null): next is HTMLElement =>
  next instanceof HTMLElement && next.matches('[data-beside-input]');

/** Keyboards and screen readers have to leave the input to press such a button. Afterwards this takes their user back to it. */
export function backToInput(press: GestureResponderEvent): void {
  const button = press.currentTarget as unknown as Element;
  if (document.activeElement !== button) return;
  let field: HTMLElement | null = null;
  for (let around = button.parentElement; around !== null && field === null; around = around.parentElement)
    field = around.querySelector<HTMLElement>('textarea, input');
  field?.focus();
}
