// Which addresses lead to one of the app's own pages, so that a mini app in front has to step aside.
import { createListeners } from '../../../lib/listeners';
import type { AppViews } from './app-view-pool';

const appScheme = 'zezovur:';
export const longestDestination = 4096;
// oxlint-disable-next-line no-control-regex
const unsafe = /[\\\u0000-\u001f\u007f]/;

/** A path of the app or an address of its scheme, unless it opens a mini app. What cannot be read is none. */
export function isNativeDestination(destination: string): boolean {
  if (destination === '' || destination.length > longestDestination || unsafe.test(destination)) return false;
  try {
    const pieces = pathOf(destination)
      .split('/')
      .filter((piece) => piece !== '')
      .map((piece) => decodeURIComponent(piece));
    if (pieces.some((piece) => piece.includes('/') || unsafe.test(piece))) return false;
    return pieces.find((piece) => piece !== '(tabs)') !== 'app-view';
  } catch {
    return false;
  }
}

function pathOf(destination: string): string {
  if (/^\/(?!\/)/.test(destination)) return destination.replace(/[?#].*$/, '');
  const { protocol, username, password, port, host, pathname } = new URL(destination);
  if (protocol !== appScheme || username !== '' || password !== '' || port !== '') throw new Error('not of this app');
  return `/${host}${pathname}`;
}

/** Destinations of links from outside: the router hears of them before there is a core to ask. */
export const incomingDestinations = createListeners<string>();

/** Call just before one of the app's own pages opens. */
export function prepareNativeNavigation(views: AppViews, destination: string): void {
  if (isNativeDestination(destination)) views.getState().deactivateForNativeNavigation();
}
