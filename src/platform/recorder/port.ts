/** What `start` fails with when the user doesn't let the app listen. */
export const MICROPHONE_REFUSED = 'microphone_refused';

/** The form of every recording, whatever the phone calls it. */
export const voiceUploadMime = 'audio/mp4';

/** Silence. Phones that cannot measure how loud it is report this, too. */
export const SILENCE_DB = -160;

export interface Recording {
  /** How loud it has been since the last question, in decibels: 0 at most, `SILENCE_DB` at least. */
  level(): number;
  /** Ends it. Answers the address of its file below the cache directory; whoever asks deletes that. Fails when nothing usable was recorded. */
  stop(): Promise<string>;
  /** Ends it and leaves nothing behind. */
  discard(): Promise<void>;
}

/** The microphone. A recording may begin before the last one has ended, so that no word between them is lost. */
export interface Recorder {
  /** Asks the user first, as far as the system does that. Nothing begins once the signal has aborted. */
  start(signal: AbortSignal): Promise<Recording>;
}
