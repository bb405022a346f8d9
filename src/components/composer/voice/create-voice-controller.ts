// Speech into text while a finger holds the bar.
//
//   press ──▶ a piece is recorded ──pause──▶ the next begins, the first is written ──▶ … ──▶ release: the last is written
//
// Texts come strictly in the order of the pieces; one that fails stops no other. Letting go ends the press even while the microphone still
// opens, as when the system asks whether the app may use it: nothing is recorded while nobody holds the bar.
import { createStore } from 'zustand/vanilla';
import type { Clock } from '../../../../lib/clock';
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { AppState } from '../../../platform/app-state/port';
import type { Files } from '../../../platform/files/port';
import { voiceUploadMime, type Recorder, type Recording } from '../../../platform/recorder/port';
import { beginHearing, hear, isComplete, isWorthWriting, levelOf, POLL_MS, type Heard } from './segment';

interface VoiceState {
  /** A press counts as recording from its first word on; while texts are awaited another one may begin. */
  readonly phase: 'idle' | 'recording' | 'transcribing';
  /** From 0 to 1. */
  readonly level: number;
}

export interface VoiceOptions {
  readonly recorder: Recorder;
  readonly files: Pick<Files, 'info' | 'readBytes' | 'delete'>;
  readonly clock: Clock;
  readonly appState: AppState;
  readonly transcribe: (speech: Uint8Array, type: string) => Promise<string>;
  /** The next text waits until this one has found its place. */
  readonly onText: (text: string) => void | Promise<void>;
  readonly onError: (error: unknown) => void;
}

interface Piece {
  readonly recording: Recording;
  heard: Heard;
}

interface Press {
  /** Ends when the finger leaves. */
  readonly hold: AbortController;
  begun: boolean;
  /** None between two pieces. */
  piece?: Piece | undefined;
}

export type Voice = ReturnType<typeof createVoiceController>;

export function createVoiceController({ recorder, files, clock, appState, transcribe, onText, onError }: VoiceOptions) {
  const store = createStore<VoiceState>(() => ({ phase: 'idle', level: 0 }));
  const inOrder = createSerialQueue();
  let press: Press | undefined;
  let stopListening: (() => void) | undefined;
  let stopWatching: (() => void) | undefined;
  let awaited = 0;

  const show = (level = 0) => {
    const phase = press?.begun === true ? 'recording' : awaited > 0 ? 'transcribing' : 'idle';
    const before = store.getState();
    if (before.phase !== phase || before.level !== level) store.setState({ phase, level });
  };

  const read = (uri: string): Uint8Array => files.readBytes(uri, 0, files.info(uri)?.size ?? 0);

  const write = async (file: Promise<string | undefined>) => {
    const uri = await file;
    if (uri === undefined) return;
    try {
      const speech = read(uri);
      files.delete(uri);
      if (speech.length === 0) return;
      const text = (await transcribe(speech, voiceUploadMime)).trim();
      if (text !== '') await onText(text);
    } catch (error) {
      onError(error);
    }
  };

  const cut = ({ recording, heard }: Piece) => {
    if (!isWorthWriting(heard, clock.monotonic())) {
      void recording.discard();
      return;
    }
    const file = recording.stop().catch(() => undefined);
    awaited++;
    void inOrder.run(async () => {
      await write(file);
      awaited--;
      show(store.getState().level);
    });
  };

  const record = async (mine: Press) => {
    const { signal } = mine.hold;
    const recording = await recorder.start(signal);
    if (signal.aborted) void recording.discard();
    else mine.piece = { recording, heard: beginHearing(clock.monotonic()) };
  };

  const release = (): Piece | undefined => {
    const piece = press?.piece;
    press?.hold.abort();
    press = undefined;
    stopListening?.();
    stopWatching?.();
    return piece;
  };

  const end = () => {
    const piece = release();
    if (piece !== undefined) cut(piece);
    show();
  };

  /** The next piece begins before the last one has ended: nothing that is said between them is lost. */
  const goOn = async (mine: Press, last: Piece) => {
    mine.piece = undefined;
    const opened = record(mine);
    cut(last);
    try {
      await opened;
    } catch (error) {
      if (mine.hold.signal.aborted) return;
      onError(error);
      end();
    }
  };

  const listen = (mine: Press) => {
    stopListening = clock.schedule(() => {
      listen(mine);
      const { piece } = mine;
      if (piece === undefined) return;
      const decibels = piece.recording.level();
      piece.heard = hear(piece.heard, decibels);
      show(levelOf(decibels));
      if (isComplete(piece.heard, clock.monotonic())) void goOn(mine, piece);
    }, POLL_MS);
  };

  return {
    store,

    /** Answers whether it records. */
    async begin(): Promise<boolean> {
      if (press !== undefined) return true;
      const mine: Press = { hold: new AbortController(), begun: false };
      press = mine;
      // Left alone, the phone would record on by itself when its user comes back.
      stopWatching = appState.subscribe((name) => {
        if (name !== 'active') end();
      });
      try {
        await record(mine);
      } catch (error) {
        if (mine.hold.signal.aborted) return false;
        release();
        onError(error);
        return false;
      }
      if (mine.hold.signal.aborted) return false;
      mine.begun = true;
      show();
      listen(mine);
      return true;
    },

    /** What was said is written. */
    end,
  };
}
