// The beat at which text that streams in reaches the screen: many pieces, one drawing.
import { messageOf } from '../../../../lib/coded-error';
import type { Core } from '../runtime/core';
import type { PowerSaveLevel } from '../storage/preferences';

const BEAT_MS: Readonly<Record<PowerSaveLevel, number>> = { performance: 100, balanced: 400, saver: 1000 };

type Release = () => void;

export function createRedraw({ clock, domains, log, read, submit, resources }: Core) {
  let nextBeat = -Infinity;
  let next: { readonly drawn: Promise<void>; readonly end: Release; readonly cancel: Release } | undefined;

  const draw = async () => {
    const { end } = next ?? {};
    next = undefined;
    try {
      // Another change of the session may have drawn it meanwhile.
      if (!domains.sessions.isDrawn(read().activeSessionId)) await submit([domains.sessions.projectActive()]);
    } catch (error) {
      log('probe', `会话刷新未完成：${messageOf(error)}`, false);
    }
    end?.();
  };

  resources.provide('sessions', () => {
    const left = next;
    next = undefined;
    left?.cancel();
    return left?.end;
  });

  /** Settles when the open session is drawn as it stands now, or when nobody wants to see it any more. */
  return (): Promise<void> => {
    if (next === undefined) {
      const now = clock.monotonic();
      const beat = Math.max(now, nextBeat);
      nextBeat = beat + BEAT_MS[read().powerSaveLevel];
      let end: Release = () => undefined;
      const drawn = new Promise<void>((resolve) => {
        end = resolve;
      });
      const mine = { drawn, end, cancel: () => undefined as void };
      next = mine;
      if (beat > now) mine.cancel = clock.schedule(() => void draw(), beat - now);
      else
        // Pieces that came together are drawn together.
        queueMicrotask(() => {
          if (next === mine) void draw();
        });
    }
    return next.drawn;
  };
}
