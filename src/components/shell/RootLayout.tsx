// The whole app, or one page that says that it could not start. The first import of the store builds the core, and an `import`
// that fails would leave the screen empty: only `require` can be caught.
import type { ComponentType } from 'react';
import { StartFailure } from './StartFailure';

function load(): ComponentType {
  try {
    return (require('./AppRoot') as typeof import('./AppRoot')).default;
  } catch (error) {
    console.error(error);
    return StartFailure;
  }
}

export const RootLayout = load();
