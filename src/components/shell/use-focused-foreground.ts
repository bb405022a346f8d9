import { useIsFocused } from 'expo-router';
import { useForeground } from './use-foreground';

/** Whether the user is looking at the calling page. */
export function useFocusedForeground(): boolean {
  const focused = useIsFocused();
  const foreground = useForeground();
  return focused && foreground;
}
