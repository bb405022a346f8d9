import { useEffect } from 'react';
import type { ViewProps } from 'react-native';
import { followKeyboard } from '../../platform/keyboard';
import { useCore } from './app-core';

/** Notes what helps to explain a screen that stood still. The result belongs to the view that holds everything. */
export function useUiForensics(path: string): ViewProps {
  const { noteRootRender, setCurrentRoute, setKeyboardVisible, markTouch } = useCore().diagnostics.forensics;
  useEffect(noteRootRender);
  useEffect(() => {
    setCurrentRoute(path);
  }, [setCurrentRoute, path]);
  useEffect(
    () =>
      followKeyboard(({ visible }) => {
        setKeyboardVisible(visible);
      }),
    [setKeyboardVisible],
  );
  return { onTouchStart: markTouch };
}
