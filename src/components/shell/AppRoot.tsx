import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { appViewOwner, useAppViewPool } from '../../features/app-shell/app-view-pool';
import { secureStore } from '../../platform/secure-store';
import { AppThemeProvider } from '../../theme/AppThemeProvider';
import { createThemeChoice } from '../../theme/theme-choice';
import { createThemePreferences } from '../../theme/theme-preferences';
import { ChatStatusProvider } from '../status/ChatStatusProvider';
import { useCore } from './app-core';
import { RootShell } from './RootShell';

const themeChoice = createThemeChoice(createThemePreferences(secureStore));

/** The whole app, inside the provider of its core. */
export function AppRoot() {
  useMiniAppsOfOwner();
  return (
    <AppThemeProvider choice={themeChoice}>
      <ChatStatusProvider route={usePathname()}>
        <RootShell />
      </ChatStatusProvider>
    </AppThemeProvider>
  );
}

/** Open mini apps belong to an account and its computer. */
function useMiniAppsOfOwner(): void {
  const { store } = useCore();
  useEffect(() => {
    const bindOwner = () => {
      useAppViewPool.getState().bindOwner(appViewOwner(store.getState()));
    };
    bindOwner();
    return store.subscribe(bindOwner);
  }, [store]);
}
