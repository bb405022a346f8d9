import { startAppCore, type AppCore } from './app-core';
import { createProcessServices } from './process-services';

/** Null when nothing of the core can be used: the app then shows one page that says so. */
export function tryToStart(): AppCore | null {
  try {
    return startAppCore(createProcessServices());
  } catch (error) {
    console.error(error);
    return null;
  }
}
