import type { KeyboardEvent } from 'react';
import { Pressable as LibraryPressable, type PressableProps } from 'react-native';
import { withPressedLook } from './pressed-look';

/** By keyboard too: the library lets the space bar press nothing but buttons, and Enter everything but links. */
export function Pressable(props: PressableProps) {
  const { role } = props;
  const look = withPressedLook(props);
  if (role === undefined || role === 'button') return <LibraryPressable {...look} />;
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
