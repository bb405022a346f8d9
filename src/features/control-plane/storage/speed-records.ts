// How fast each model has written so far, under its provider's and its own name.
import { fieldsOf, parseJson } from '../../../../lib/json';
import type { RawKeys } from './content-cache-store';

interface ModelSpeed {
  /** Tokens a minute, smoothed over the samples. */
  readonly tpm: number;
  readonly samples: number;
}
export type ModelSpeeds = Readonly<Record<string, ModelSpeed>>;

const KEY = 'orvo.mobile.model-speed-stats';

const isSpeed = (entry: [string, unknown]): entry is [string, ModelSpeed] => {
  const { tpm, samples } = fieldsOf(entry[1]);
  return Number.isFinite(tpm) && Number.isFinite(samples);
};

export const createSpeedRecords = (store: RawKeys) => ({
  async loadModelSpeeds(): Promise<ModelSpeeds> {
    const stored = parseJson(await store.read(KEY));
    return Object.fromEntries(Object.entries(fieldsOf(stored)).filter(isSpeed));
  },
  saveModelSpeeds: (speeds: ModelSpeeds) => store.write(KEY, JSON.stringify(speeds)),
});
