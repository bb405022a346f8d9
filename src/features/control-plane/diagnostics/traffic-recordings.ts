// The newest recordings of traffic, one file each.
import { fieldsOf } from '../../../../lib/json';
import { saveStateFile } from '../../../../lib/state-file';
import type { Files } from '../../../platform/files/port';
import type { TrafficRecording } from './model/traffic-recording';

const KEPT = 5;
const ENDING = '.json';

export function createTrafficRecordings(files: Files) {
  const folder = `${files.documentDirectory}traffic/`;
  const fileOf = (id: string) => `${folder}${id}${ENDING}`;
  const orWhenItFails = <Result>(run: () => Result, otherwise: Result): Result => {
    try {
      return run();
    } catch {
      return otherwise;
    }
  };
  /** Ids begin with the time, so the newest stand first. */
  const list = () =>
    files
      .list(folder)
      .filter((name) => name.endsWith(ENDING))
      .map((name) => name.slice(0, -ENDING.length))
      .reverse();

  return {
    async save(recording: TrafficRecording): Promise<void> {
      files.makeDirectory(folder);
      saveStateFile(files, fileOf(recording.id), JSON.stringify(recording));
      for (const id of list().slice(KEPT)) files.delete(fileOf(id));
      await files.flushed();
    },
    listTrafficRecordings: (): readonly string[] => orWhenItFails(list, []),
    /** Null when it is missing or damaged. */
    loadTrafficRecording: (id: string): TrafficRecording | null =>
      orWhenItFails(() => {
        const stored: unknown = JSON.parse(files.readText(fileOf(id)));
        return fieldsOf(stored)['version'] === 1 ? (stored as TrafficRecording) : null;
      }, null),
    /** Where the file lies, for sharing. */
    trafficRecordingUri: (id: string): string | null => orWhenItFails(() => (files.info(fileOf(id)) === null ? null : fileOf(id)), null),
  };
}
