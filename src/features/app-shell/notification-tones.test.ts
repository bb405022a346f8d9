import { expect, it } from 'vitest';
import { createManualClock } from '../../../lib/manual-clock';
import { createMemorySecureStore } from '../../platform/secure-store/memory';
import { createNotificationTones, NOTIFY_TONES } from './notification-tones';

/** A phone whose tones end when the test says so; `refuse` makes the next one fail. */
function phone(saved = new Map<string, string>()) {
  const clock = createManualClock();
  const played: string[] = [];
  const state = { taps: 0, refuse: false, end: () => undefined as void };
  const tones = createNotificationTones({
    store: createMemorySecureStore(saved),
    clock,
    sound: {
      play(name, signal) {
        played.push(name);
        return new Promise((resolve, reject) => {
          state.end = resolve;
          signal.addEventListener('abort', () => {
            resolve();
          });
          if (state.refuse) reject(new Error('not allowed'));
        });
      },
    },
    haptics: {
      async success() {
        state.taps++;
      },
    },
  });
  return { tones, clock, played, state, saved };
}

it('taps and stays silent until the user wants a tone, which later runs remember', async () => {
  const first = phone();
  first.tones.notifyTurnDone();
  await first.clock.advance(0);
  expect([first.played, first.state.taps]).toEqual([[], 1]);
  first.tones.choose({ sound: true, haptic: false });
  first.tones.choose({ tone: NOTIFY_TONES[4] });
  await first.clock.advance(0);

  const second = phone(first.saved);
  second.tones.notifyQuestionArrived();
  await second.clock.advance(0);
  expect([second.played, second.state.taps]).toEqual([['turn-done'], 0]);

  const unknown = phone(new Map([['orvo.mobile.notify-sound.tone', 'gong']]));
  // Chosen while the saved choice is still being read.
  unknown.tones.subscribe(() => undefined);
  unknown.tones.choose({ sound: true });
  await unknown.clock.advance(0);
  expect(unknown.tones.choice()).toEqual({ sound: true, haptic: true, tone: NOTIFY_TONES[0] });
});

it('drops what comes while a tone sounds, and sounds again after an end, a refusal and a player that never ends', async () => {
  const { tones, clock, played, state } = phone();
  const [ding, wood, drop] = NOTIFY_TONES;
  tones.previewTone(ding);
  tones.previewTone(wood);
  expect(played).toEqual(['ding-dong']);
  state.end();
  await clock.advance(0);
  state.refuse = true;
  tones.previewTone(wood);
  await clock.advance(0);
  state.refuse = false;
  tones.previewTone(drop);
  await clock.advance(5000);
  tones.previewTone(ding);
  expect(played).toEqual(['ding-dong', 'marimba', 'droplet', 'ding-dong']);
});
