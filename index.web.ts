// The app's entry in the browser. The first screen is drawn once, in one go, when what is saved is there: until then the page's own
// sign stands. The core runs already; the pauses let the browser hand over what storage has answered while the framework is being loaded.
import '@expo/metro-runtime';
import { notForLong, savedFor } from './src/components/shell/first-screen';
import { core } from './src/features/control-plane/runtime/started-core.web';
import { clock } from './src/platform/clock';

const pause = () => new Promise<void>((resolve) => void clock.schedule(resolve, 0));

async function show(): Promise<void> {
  const saved = savedFor(core);
  require('react-dom/client');
  await pause();
  require('react-native-web/dist/exports/StyleSheet');
  await pause();
  require('react-native');
  await pause();
  const { appComponent } = require('./src/components/shell/app-component') as typeof import('./src/components/shell/app-component');
  const App = appComponent(core);
  await notForLong(saved);
  const { registerRootComponent } = require('expo') as typeof import('expo');
  registerRootComponent(App);
}
void show();
