import type { Ask } from '../runtime/services';

/** What the user has sent shows in the conversation on every road, also where the computer could not show it. */
export const keepSent = (ask: Ask<'assets'>, bytes: Uint8Array) =>
  ask.assets.putLocal(bytes, 'session-image', false).catch(() => undefined);
