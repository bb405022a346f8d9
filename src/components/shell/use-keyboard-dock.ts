import { useCallback, useEffect, useRef, useState } from 'react';
import type { View } from 'react-native';
import { followKeyboard } from '../../platform/keyboard';
import type { KeyboardFrame } from '../../platform/keyboard/port';
import { keyboardDockOffset } from './keyboard-dock-offset';

/** Keeps what stands at the bottom of `host` above the keyboard: lift it by `keyboardBottom`. */
export function useKeyboardDock(gap?: number) {
  const host = useRef<View>(null);
  const keyboard = useRef<KeyboardFrame>({ visible: false, top: 0 });
  const [dock, setDock] = useState({ open: false, bottom: 0 });
  const measure = useCallback(() => {
    host.current?.measureInWindow((_x, y, _width, height) => {
      const { visible: open, top } = keyboard.current;
      const bottom = keyboardDockOffset(y + height, top, open, gap);
      setDock((known) => (known.open === open && known.bottom === bottom ? known : { open, bottom }));
    });
  }, [gap]);
  useEffect(
    () =>
      followKeyboard((frame) => {
        keyboard.current = frame;
        measure();
      }),
    [measure],
  );
  return { host, onLayout: measure, keyboardOpen: dock.open, keyboardBottom: dock.bottom };
}
