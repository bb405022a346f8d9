/*
 * Exports null instead of an opener, so callers must check before use.
 */
import type { LinkSockets } from './port';

export const linkSockets: LinkSockets = null;
