// How fast each model has written so far, under its provider's and its own name.
import { fieldsOf, parseJson } from '../../../../lib/json';
import type { AppData } from './app-data';

interface ModelSpeed {
  /** Tokens a minute, smoothed over the samples. */
  readonly tpm: number;
  readonly samples: number;
}
export type ModelSpeeds = Readonly<Record<string, ModelSpeed>>;

const KEY = 'model-speed-stats';

const isSpeed = (entry: [string, unknown]): entry is [string, ModelSpeed] => {
  const { tpm, samples } = fieldsOf(entry[1]);
  return Number.isFinite(tpm) && Number.isFinite(samples);
};

export const createSpeedRecords = (store: Pick<AppData, 'get' | 'set'>) => ({
  async loadModelSpeeds(): Promise<ModelSpeeds> {
    const stored = parseJson(await store.get(KEY));
    return Object.fromEntries(Object.entries(fieldsOf(stored)).filter(isSpeed));
  },
  saveModelSpeeds: (speeds: ModelSpeeds) => store.set(KEY, JSON.stringify(speeds)),
});
