import type { KeyboardEvent } from 'react';
import { Pressable as LibraryPressable, type PressableProps } from 'react-native';
import { withPressedLook } from './touch/pressed-look';

/** By keyboard too: the library lets the space bar press nothing but buttons, and Enter everything but links. */
export function Pressable(props: PressableProps) {
  const { role, onLongPress } = props;
  const look = withPressedLook(props);
  if (onLongPress)
    look.onLongPress = (event) => {
      endWithoutClick();
      onLongPress(event);
    };
  if (role === undefined || role === 'button') return <LibraryPressable {...look} {...chosen(props)} />;
  const missing = role === 'link' ? 'Enter' : ' ';
  const byKeyboard = {
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (event.key !== missing) return;
      event.preventDefault();
      event.currentTarget.click();
    },
  };
  return <LibraryPressable {...look} {...byKeyboard} />;
}

/** Browsers know no selected buttons, only pressed ones. */
const chosen = ({ 'aria-selected': isChosen }: PressableProps) =>
  isChosen === undefined ? {} : { 'aria-selected': undefined, 'aria-pressed': isChosen };

/** Where some browsers click when a finger is lifted, there stands by now what holding it down has opened: it would close again. */
function endWithoutClick(): void {
  const ended = new AbortController();
  const end = (event: Event) => {
    event.preventDefault();
    ended.abort();
  };
  for (const type of ['touchend', 'touchcancel', 'mouseup'])
    window.addEventListener(type, end, { capture: true, passive: false, signal: ended.signal });
}
