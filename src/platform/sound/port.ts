export type SoundName = 'ding-dong' | 'marimba' | 'droplet' | 'bell' | 'turn-done';

/** Short sounds that come with the app. */
export interface Sound {
  /** Plays one over what other apps play, also on a muted phone. Settles when it has ended or the signal aborts; fails when it cannot be played. */
  play(name: SoundName, signal: AbortSignal): Promise<void>;
}
