// Every session's projection, and the rows of the open one. Pieces of text change the projection at once and the screen at the
// next beat.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { SessionProjection } from './model/projection/session-projection';
import { createRedraw } from './redraw';
import { keepSessionMemory } from './session-memory';

interface Sessions {
  /** Settles when the change is drawn, if its session is the open one. `now`: without waiting for the beat. */
  change(sessionId: string, derive: (known: SessionProjection | undefined) => SessionProjection, now?: boolean): Promise<void>;
}

export function createSessions(core: Core, ask: Ask<'checkpoints'>): Sessions {
  const { domains, read, submit } = core;
  const redraw = createRedraw(core);
  keepSessionMemory(core, ask);
  return {
    async change(id, derive, now = false) {
      if (now) {
        await submit([domains.sessions.publishSession(id, derive)]);
        return;
      }
      const known = domains.sessions.readProjection(id);
      const next = derive(known);
      if (next === known) return;
      domains.sessions.storeProjection(id, next);
      if (read().activeSessionId === id) await redraw();
    },
  };
}
