import type { Clock } from '../../../lib/clock';
import type { Random } from '../../../lib/random';

/** Names a letter or a request, so that it counts once. */
export const makeKey = (kind: string, { clock, random }: { readonly clock: Pick<Clock, 'wall'>; readonly random: Random }): string =>
  `${kind}-${clock.wall()}-${random().toString(36).slice(2, 8)}`;
