// The app's entry on the phone. The core begins to read what is saved before the router is even loaded, so that it is there for
// the first screen. `require` keeps the order, which `import` would not.
import './src/platform/script-engine';
import { startupTiming } from './src/features/control-plane/runtime/startup-timing';
import { clock } from './src/platform/clock';

startupTiming.bundleEntryAt = clock.wall();
require('@expo/metro-runtime');
startupTiming.moduleRuntimeAt = clock.wall();
require('react-native');
startupTiming.uiKitAt = clock.wall();
const { tryToStart } =
  require('./src/features/control-plane/runtime/try-to-start') as typeof import('./src/features/control-plane/runtime/try-to-start');
startupTiming.entryAt = clock.wall();
const core = tryToStart();
startupTiming.routerEntryStartedAt = clock.wall();
const { appComponent } = require('./src/components/shell/app-component') as typeof import('./src/components/shell/app-component');
const { drawnWhen, notForLong, savedFor } =
  require('./src/components/shell/first-screen') as typeof import('./src/components/shell/first-screen');
startupTiming.rootModuleAt = clock.wall();
const App = drawnWhen(notForLong(savedFor(core)), appComponent(core));
if (core === null) (require('expo') as typeof import('expo')).registerRootComponent(App);
else {
  // Keeps the phone's own sign until one of the router's pages stands.
  const { renderRootComponent } =
    require('expo-router/build/renderRootComponent') as typeof import('expo-router/build/renderRootComponent');
  renderRootComponent(App);
}
startupTiming.routerEntryReturnedAt = clock.wall();
