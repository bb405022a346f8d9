// How fast each model has written so far, under its provider's and its own name.
import { fieldsOf, parseJson } from '../../../../lib/json';
import type { AppData } from './create-app-data-kv';

interface ModelSpeed {
  /** Tokens a minute, smoothed over the samples. */
  readonly tpm: number;
  readonly samples: number;
}
export type ModelSpeeds = Readonly<Record<string, ModelSpeed>>;

const MODEL_SPEED_KV_KEY = 'model-speed-stats';

const isSpeed = (entry: [string, unknown]): entry is [string, ModelSpeed] => {
  const { tpm, samples } = fieldsOf(entry[1]);
  return Number.isFinite(tpm) && Number.isFinite(samples);
};

export const createSpeedRecords = (store: Pick<AppData, 'get' | 'set'>) => ({
  async loadModelSpeeds(): Promise<ModelSpeeds> {
    const stored = parseJson(await store.get(MODEL_SPEED_KV_KEY));
    return Object.fromEntries(Object.entries(fieldsOf(stored)).filter(isSpeed));
  },
  saveModelSpeeds: (speeds: ModelSpeeds) => store.set(MODEL_SPEED_KV_KEY, JSON.stringify(speeds)),
});
