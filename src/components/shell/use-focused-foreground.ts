import { useIsFocused } from 'expo-router';
import { useSyncExternalStore } from 'react';
import { appState } from '../../platform/app-state';

/** Whether the user is looking at the calling page. */
export function useFocusedForeground(): boolean {
  const focused = useIsFocused();
  const foreground = useSyncExternalStore(appState.subscribe, () => appState.current() === 'active');
  return focused && foreground;
}
