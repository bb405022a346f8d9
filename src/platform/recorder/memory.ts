import type { Files } from '../files/port';
import { SILENCE_DB, type Recorder } from './port';

/** Its recordings hold their numbers. */
export function createMemoryRecorder(files: Files): Recorder {
  let count = 0;
  return {
    start(signal) {
      signal.throwIfAborted();
      const number = ++count;
      return Promise.resolve({
        level: () => SILENCE_DB,
        stop() {
          const uri = `${files.cacheDirectory}recording-${number}.m4a`;
          files.writeText(uri, `recording ${number}`);
          return Promise.resolve(uri);
        },
        discard: () => Promise.resolve(),
      });
    },
  };
}
