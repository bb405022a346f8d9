import type { AudioRecorder, NativeAudioModule, RecordingStatus } from 'expo-audio';
import { codedError } from '../../../lib/coded-error';
import { files } from '../files';
import { MICROPHONE_REFUSED, SILENCE_DB, type Recorder } from './port';

/** Good for speech, and small. */
const speech = { extension: '.m4a', sampleRate: 16_000, numberOfChannels: 1, bitRate: 64_000, isMeteringEnabled: true } as const;

/** Only an event says that a file is broken; it comes right after the stop. */
const LAST_WORD_MS = 500;

let underWay = 0;

const audio = () => import('expo-audio');

async function listen(allowsRecording: boolean): Promise<void> {
  const { setAudioModeAsync } = await audio();
  // Some phones refuse while a call is on; what matters then fails by itself.
  await setAudioModeAsync({
    allowsRecording,
    playsInSilentMode: true,
    interruptionMode: 'mixWithOthers',
    shouldPlayInBackground: false,
    shouldRouteThroughEarpiece: false,
  }).catch(() => undefined);
}

async function release(recorder: AudioRecorder): Promise<void> {
  recorder.release();
  underWay--;
  if (underWay === 0) await listen(false);
}

async function end(recorder: AudioRecorder): Promise<string> {
  try {
    const last = new Promise<Partial<RecordingStatus>>((resolve) => {
      recorder.addListener('recordingStatusUpdate', resolve);
      setTimeout(resolve, LAST_WORD_MS, {});
    });
    await recorder.stop();
    const { hasError = false } = await last;
    const { uri } = recorder;
    const info = uri === null ? null : files.info(uri);
    if (uri === null || info === null) throw codedError('recording_failed');
    if (!hasError && info.size > 0) return uri;
    files.delete(uri);
    throw codedError('recording_failed');
  } finally {
    await release(recorder);
  }
}

export const recorder: Recorder = {
  async start(signal) {
    const { AudioModule, AudioQuality, IOSOutputFormat, requestRecordingPermissionsAsync } = await audio();
    const { granted } = await requestRecordingPermissionsAsync();
    if (!granted) throw codedError(MICROPHONE_REFUSED);
    signal.throwIfAborted();
    underWay++;
    if (underWay === 1) await listen(true);
    // The name stands for the browser's module too, which has no such recorder.
    const native = new (AudioModule as object as NativeAudioModule).AudioRecorder(speech);
    try {
      // The format counts only here: what the recorder is made with has another form.
      await native.prepareToRecordAsync({
        ...speech,
        android: { outputFormat: 'mpeg4', audioEncoder: 'aac' },
        ios: {
          extension: '.wav',
          outputFormat: IOSOutputFormat.LINEARPCM,
          audioQuality: AudioQuality.HIGH,
          linearPCMBitDepth: 16,
          linearPCMIsBigEndian: false,
          linearPCMIsFloat: false,
        },
      });
      signal.throwIfAborted();
      native.record();
    } catch (error) {
      const { uri } = native;
      await release(native);
      // Once it is ready there is an empty file.
      if (uri !== null && uri !== '' && files.info(uri) !== null) files.delete(uri);
      throw error;
    }
    return {
      level: () => native.getStatus().metering ?? SILENCE_DB,
      stop: () => end(native),
      discard: () => end(native).then(files.delete, () => undefined),
    };
  },
};
