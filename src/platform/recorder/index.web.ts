import { codedError } from '../../../lib/coded-error';
import { files } from '../files';
import { MICROPHONE_REFUSED, voiceUploadMime, SILENCE_DB, type Recorder } from './port';

const PIECE = 1024 * 1024;

interface Microphone {
  readonly stream: MediaStream;
  readonly sound: AudioContext;
  readonly meter: AnalyserNode;
}

/** Opening it takes a while, so recordings that follow each other share it. */
let shared: Promise<Microphone> | undefined;
let underWay = 0;

async function open(): Promise<Microphone> {
  // Pages from an unsafe place have no microphone.
  if (!('mediaDevices' in navigator)) throw codedError(MICROPHONE_REFUSED);
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } }).catch((cause: unknown) => {
    throw codedError(MICROPHONE_REFUSED, { cause });
  });
  const sound = new AudioContext();
  const meter = sound.createAnalyser();
  sound.createMediaStreamSource(stream).connect(meter);
  return { stream, sound, meter };
}

function release(): void {
  underWay--;
  if (underWay > 0) return;
  const close = ({ stream, sound }: Microphone) => {
    for (const track of stream.getTracks()) track.stop();
    void sound.close();
  };
  shared?.then(close, () => undefined);
  shared = undefined;
}

function decibels(meter: AnalyserNode): number {
  const wave = new Float32Array(meter.fftSize);
  meter.getFloatTimeDomainData(wave);
  const power = wave.reduce((sum, value) => sum + value * value, 0) / wave.length;
  return Math.max(SILENCE_DB, Math.min(0, 10 * Math.log10(power)));
}

async function keep(pieces: readonly Blob[]): Promise<string> {
  const bytes = new Uint8Array(await new Blob([...pieces]).arrayBuffer());
  if (bytes.length === 0) throw codedError('recording_failed');
  const directory = `${files.cacheDirectory}Audio/`;
  files.makeDirectory(directory);
  const uri = `${directory}recording-${crypto.randomUUID()}.m4a`;
  for (let at = 0; at < bytes.length; at += PIECE) files.writeBytes(uri, at, bytes.subarray(at, at + PIECE));
  return uri;
}

export const recorder: Recorder = {
  async start(signal) {
    const pieces: Blob[] = [];
    let native: MediaRecorder;
    let meter: AnalyserNode;
    underWay++;
    try {
      shared ??= open();
      const microphone = await shared;
      signal.throwIfAborted();
      ({ meter } = microphone);
      native = new MediaRecorder(microphone.stream, {
        audioBitsPerSecond: 64_000,
        ...(MediaRecorder.isTypeSupported(voiceUploadMime) && { mimeType: voiceUploadMime }),
      });
      native.addEventListener('dataavailable', ({ data }) => pieces.push(data));
      native.start();
    } catch (error) {
      release();
      throw error;
    }
    const ended = new Promise((resolve) => {
      native.addEventListener('stop', resolve);
    });
    const end = async () => {
      if (native.state !== 'inactive') native.stop();
      await ended;
      release();
    };
    return {
      level: () => decibels(meter),
      async stop() {
        await end();
        return keep(pieces);
      },
      discard: end,
    };
  },
};
