import { App as Pages } from 'expo-router/build/qualified-entry';
import type { ComponentType } from 'react';
import type { AppCore } from '../../features/control-plane/runtime/app-core';
import { AppCoreProvider } from './app-core';
import { StartFailure } from './StartFailure';

/** All pages, inside the provider of the core; without one, the page that says that the app could not start. */
export function appComponent(core: AppCore | null): ComponentType {
  if (core === null) return StartFailure;
  return function App() {
    return (
      <AppCoreProvider core={core}>
        <Pages />
      </AppCoreProvider>
    );
  };
}
