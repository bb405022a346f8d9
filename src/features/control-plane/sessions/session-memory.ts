// Room for 16 sessions: whoever was looked at least recently leaves the phone's memory. What is saved of a session stays saved.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { bytesOf } from './model/state/bytes-of';
import { chooseSessionEvictions } from './model/state/choose-session-evictions';

/** Of a session that was never on screen. */
const UNMEASURED_BYTES = 1024;

/** Measuring a session takes time, which the next one needs until it is drawn. */
const SETTLED_MS = 1000;

export function keepSessionMemory({ clock, domains, read, subscribe }: Core, ask: Ask<'checkpoints'>) {
  const { sessions } = domains;
  const known = new Map<string, { readonly bytes: number; readonly touched: number }>();
  let looks = 0;

  const trimSessionMemory = () => {
    const ids = new Set(sessions.listProjectionIds());
    for (const id of known.keys()) if (!ids.has(id)) known.delete(id);
    for (const id of ids) if (!known.has(id)) known.set(id, { bytes: UNMEASURED_BYTES, touched: ++looks });
    for (const id of chooseSessionEvictions(
      Array.from(known, ([key, entry]) => ({ id: key, ...entry })),
      sessions.sessionsInUse(read().activeSessionId),
    )) {
      known.delete(id);
      sessions.deleteSession(id);
    }
    ask.checkpoints.protectFacts();
  };

  const measure = (id: string) => {
    const projection = sessions.readProjection(id);
    if (projection !== undefined) known.set(id, { bytes: bytesOf(projection, sessions.readDrawing(id)?.rows.rows), touched: ++looks });
    trimSessionMemory();
  };

  subscribe(({ activeSessionId }, { activeSessionId: left }) => {
    if (left !== null && left !== activeSessionId)
      clock.schedule(() => {
        measure(left);
      }, SETTLED_MS);
  });
  return trimSessionMemory;
}
