import { clock } from '../../../platform/clock';
import { registerTextWave } from './running-waves';
import type { WaveFrame } from './wave-children';

const LINK_FEEDBACK_MS = 540;
const LINK_FEEDBACK_REDUCED_MS = 160;
/** A wave begins in sight. */
const LINK_FEEDBACK_START = 0.12;
const FRAME_MS = 32;

/** The wave of one link, and how it answers a finger. `show` draws a frame; null is the link as it is. */
export function createWave(show: (frame: WaveFrame | null) => void) {
  let stop: (() => void) | undefined;
  let touch = { isPressed: false };
  const cancel = () => stop?.();

  const play = (reduced: boolean) => {
    cancel();
    const start = clock.monotonic();
    const end = () => {
      stopTimer();
      leave();
      stop = undefined;
      show(null);
    };
    const goOn = () => {
      const part = (clock.monotonic() - start) / LINK_FEEDBACK_MS;
      if (part >= 1) {
        end();
        return;
      }
      show({ progress: LINK_FEEDBACK_START + (1 - LINK_FEEDBACK_START) * part, reduced });
      stopTimer = clock.schedule(goOn, FRAME_MS);
    };
    const leave = registerTextWave(end);
    let stopTimer = reduced ? clock.schedule(end, LINK_FEEDBACK_REDUCED_MS) : clock.schedule(goOn, FRAME_MS);
    stop = end;
    show({ progress: LINK_FEEDBACK_START, reduced });
  };

  return {
    cancel,
    touchIn(reduced: boolean): void {
      touch = { isPressed: false };
      play(reduced);
    },
    touchOut(): void {
      const own = touch;
      // A press comes with the release, and lets the wave run on.
      queueMicrotask(() => {
        if (own === touch && !own.isPressed) cancel();
      });
    },
    press(reduced: boolean): void {
      touch.isPressed = true;
      if (stop === undefined) play(reduced);
    },
  };
}
