import { ctx as pages } from 'expo-router/_ctx';
import 'expo-router/build/fast-refresh';
import { ExpoRoot } from 'expo-router/build/ExpoRoot';
import type { ComponentType } from 'react';
import { initialWindowMetrics, SafeAreaFrameContext, SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { AppCore } from '../../features/control-plane/runtime/app-core';
import { AppCoreProvider } from './app-core';
import { StartFailure } from './StartFailure';

/** What a phone says of its screen while it starts the app: without it the router draws nothing until the screen was measured. */
const { insets = null, frame = null } = initialWindowMetrics ?? {};

/** All pages, inside the provider of the core; without one, the page that says that the app could not start. */
export function appComponent(core: AppCore | null): ComponentType {
  if (core === null) return StartFailure;
  return function App() {
    return (
      <AppCoreProvider core={core}>
        <SafeAreaFrameContext value={frame}>
          <SafeAreaInsetsContext value={insets}>
            <ExpoRoot context={pages} />
          </SafeAreaInsetsContext>
        </SafeAreaFrameContext>
      </AppCoreProvider>
    );
  };
}
