// Calls the user when a turn has ended or the computer asks something: one short tone and one tap of the phone, as chosen.
import type { Clock } from '../../../lib/clock';
import { createListeners } from '../../../lib/listeners';
import { createSerialQueue } from '../../../lib/serial-queue';
import type { Haptics } from '../../platform/haptics/port';
import type { SecureStore } from '../../platform/secure-store/port';
import type { Sound, SoundName } from '../../platform/sound/port';

export const NOTIFY_TONES = [
  { id: 'ding-dong', name: '叮咚', sound: 'ding-dong' },
  { id: 'marimba', name: '木琴', sound: 'marimba' },
  { id: 'droplet', name: '水滴', sound: 'droplet' },
  { id: 'bell', name: '铃铛', sound: 'bell' },
  { id: 'classic', name: '经典', sound: 'turn-done' },
] as const satisfies readonly { readonly id: string; readonly name: string; readonly sound: SoundName }[];

type Tone = (typeof NOTIFY_TONES)[number];

interface NotificationChoice {
  readonly sound: boolean;
  readonly haptic: boolean;
  readonly tone: Tone;
}

export interface NotificationTones {
  /** None of these fails, and nobody waits for them. */
  notifyQuestionArrived(): void;
  notifyTurnDone(): void;
  /** Plays a tone once, whatever is chosen. */
  previewTone(tone: Tone): void;

  /** As far as it is known; the saved choice is read when it is first needed, and listeners hear of it. */
  choice(): NotificationChoice;
  subscribe(listener: () => void): () => void;
  /** Holds at once. What cannot be saved holds until the app ends. */
  choose(change: Partial<NotificationChoice>): void;
}

const keys = { sound: 'orvo.mobile.notify-sound', haptic: 'orvo.mobile.notify-haptic', tone: 'orvo.mobile.notify-sound.tone' } as const;

/** After this a player that never tells of its end is given up, or no later tone would be heard. */
const LONGEST_TONE_MS = 5000;

interface Parts {
  readonly store: Pick<SecureStore, 'get' | 'set'>;
  readonly sound: Sound;
  readonly haptics: Pick<Haptics, 'success'>;
  readonly clock: Clock;
}

export function createNotificationTones({ store, sound, haptics, clock }: Parts): NotificationTones {
  const changed = createListeners<void>();
  const saves = createSerialQueue();
  let choice: NotificationChoice = { sound: false, haptic: true, tone: NOTIFY_TONES[0] };
  /** What was chosen before the saved choice was there. */
  let chosen: Partial<NotificationChoice> = {};
  let reading: Promise<void> | undefined;
  let playing = false;

  const adopt = (change: Partial<NotificationChoice>) => {
    choice = { ...choice, ...change };
    changed.tell();
  };
  const read = async () => {
    const saved = (key: string) => store.get(key).catch(() => null);
    const [on, haptic, toneId] = await Promise.all([saved(keys.sound), saved(keys.haptic), saved(keys.tone)]);
    adopt({ sound: on === '1', haptic: haptic !== '0', tone: NOTIFY_TONES.find(({ id }) => id === toneId) ?? NOTIFY_TONES[0], ...chosen });
  };
  const known = () => (reading ??= read());
  const save = (key: string, text: string) => {
    saves.run(() => store.set(key, text)).catch(() => undefined);
  };

  /** One at a time: what comes while a tone sounds is dropped, for a row of them would say no more. */
  const play = async (tone: Tone) => {
    if (playing) return;
    playing = true;
    const limit = new AbortController();
    const cancel = clock.schedule(() => {
      limit.abort();
    }, LONGEST_TONE_MS);
    try {
      await sound.play(tone.sound, limit.signal);
    } catch {
      // A phone or a browser that refuses to play stays silent.
    } finally {
      cancel();
      playing = false;
    }
  };
  const notify = () => {
    void known().then(() => {
      if (choice.sound) void play(choice.tone);
      if (choice.haptic) haptics.success().catch(() => undefined);
    });
  };

  return {
    notifyQuestionArrived: notify,
    notifyTurnDone: notify,
    previewTone: (tone) => void play(tone),
    choice: () => choice,
    subscribe(listener) {
      void known();
      return changed.add(listener);
    },
    choose(change) {
      chosen = { ...chosen, ...change };
      adopt(change);
      if (change.sound !== undefined) save(keys.sound, change.sound ? '1' : '0');
      if (change.haptic !== undefined) save(keys.haptic, change.haptic ? '1' : '0');
      if (change.tone !== undefined) save(keys.tone, change.tone.id);
    },
  };
}
