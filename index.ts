// The app's entry. On the phone the core starts before the router is even loaded, so that saved data is there for the first
// screen; in the browser the first screen loads it. `require` keeps the order, which `import` would not.
import './src/platform/script-engine';
import { startupTiming } from './src/features/control-plane/runtime/startup-timing';
import { clock } from './src/platform/clock';

if (process.env['EXPO_OS'] !== 'web') {
  startupTiming.bundleEntryAt = clock.wall();
  require('@expo/metro-runtime');
  startupTiming.moduleRuntimeAt = clock.wall();
  require('react-native');
  startupTiming.uiKitAt = clock.wall();
  startupTiming.entryAt = clock.wall();
  try {
    const { useOrvoStore } =
      require('./src/features/control-plane/runtime/store') as typeof import('./src/features/control-plane/runtime/store');
    void useOrvoStore.getState().hydrate();
  } catch {
    // The root layout meets the same error and has a page for it.
  }
  startupTiming.routerEntryStartedAt = clock.wall();
}
require('expo-router/entry');
if (startupTiming.entryAt !== undefined) startupTiming.routerEntryReturnedAt = clock.wall();
