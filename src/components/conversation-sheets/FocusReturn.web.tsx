import { useEffect, useLayoutEffect } from 'react';

/** So many are open or fade away: one may open before the one before it has gone. */
let dialogs = 0;
let before: Element | null = null;

/** Stands in a dialog. After the last of a row of dialogs the focus is where it was before the first. */
export function FocusReturn() {
  useLayoutEffect(() => {
    if (dialogs++ === 0) before = document.activeElement;
  }, []);
  useEffect(
    () => () => {
      if (--dialogs > 0 || document.activeElement !== document.body) return;
      if (before instanceof HTMLElement) before.focus();
    },
    [],
  );
  return null;
}
