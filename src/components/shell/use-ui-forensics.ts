import { useEffect } from 'react';
import type { ViewProps } from 'react-native';
import { diagnostics } from '../../features/control-plane/runtime/process-services';
import { followKeyboard } from '../../platform/keyboard';

const { noteRootRender, setCurrentRoute, setKeyboardVisible, markTouch } = diagnostics.forensics;
const touched: ViewProps = { onTouchStart: markTouch };

/** Notes what helps to explain a screen that stood still. The result belongs to the view that holds everything. */
export function useUiForensics(path: string): ViewProps {
  useEffect(noteRootRender);
  useEffect(() => {
    setCurrentRoute(path);
  }, [path]);
  useEffect(
    () =>
      followKeyboard(({ visible }) => {
        setKeyboardVisible(visible);
      }),
    [],
  );
  return touched;
}
