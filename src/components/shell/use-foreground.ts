import { useSyncExternalStore } from 'react';
import { appState } from '../../platform/app-state';

/** Whether the user is in the app at all. */
export const useForeground = (): boolean => useSyncExternalStore(appState.subscribe, () => appState.current() === 'active');
