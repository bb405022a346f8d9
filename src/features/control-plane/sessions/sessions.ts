// Every session's projection, and the rows of the open one. Pieces of text change the projection at once and the screen at the
// next beat.
import type { SessionProjection } from './model/projection/session-projection';

export interface Sessions {
  /** Settles when the change is drawn, if its session is the open one. `now`: without waiting for the beat. */
  change(sessionId: string, derive: (known: SessionProjection | undefined) => SessionProjection, now?: boolean): Promise<void>;
  /** Its rows stay on disk; nothing of it is left in memory. */
  forget(sessionId: string): void;
}
