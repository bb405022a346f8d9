// How fast each model writes, as this phone has seen it: newer messages count more. Of subagents only the last speed counts, and only
// while the app runs.
import { entryOf, withEntry } from '../../../../lib/records';
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import type { Core } from '../runtime/core';
import type { ModelSpeeds } from '../storage/speed-records';

interface Speeds {
  /** A message of the session is finished. */
  recordSample(sessionId: string, tokensPerMinute: number): Promise<void>;
  getAllSpeeds(): Promise<ModelSpeeds>;
  recordSubagentSpeed(sessionId: string, subagentId: string, tokensPerMinute: number): void;
  /** What they write together; 0 when nothing is known of them. */
  getSubagentSpeedTotal(sessionId: string, subagentIds: readonly string[]): number;
}

const WEIGHT_OF_NEW = 0.3;

const speedKey = ({ providerId, modelId }: ModelSelection): string => `${providerId}/${modelId}`;

export function createSpeeds({ read, deps: { storage } }: Pick<Core, 'read' | 'deps'>): Speeds {
  const turns = createSerialQueue();
  let speeds: ModelSpeeds | undefined;
  const subagents = new Map<string, number>();
  const subagentKey = (sessionId: string, subagentId: string) => `${sessionId}/${subagentId}`;
  const load = async (): Promise<ModelSpeeds> => (speeds ??= await storage.loadModelSpeeds().catch((): ModelSpeeds => ({})));
  return {
    async recordSample(sessionId, tokensPerMinute) {
      const model = entryOf(read().sessionModelById, sessionId);
      if (model === undefined || tokensPerMinute <= 0) return;
      await turns.run(async () => {
        const known = await load();
        const { tpm, samples } = entryOf(known, speedKey(model)) ?? { tpm: tokensPerMinute, samples: 0 };
        const next = { tpm: tpm * (1 - WEIGHT_OF_NEW) + tokensPerMinute * WEIGHT_OF_NEW, samples: samples + 1 };
        speeds = withEntry(known, speedKey(model), next);
        await storage.saveModelSpeeds(speeds);
      });
    },
    getAllSpeeds: () => turns.run(load),
    recordSubagentSpeed(sessionId, subagentId, tokensPerMinute) {
      if (sessionId !== '' && subagentId !== '' && tokensPerMinute > 0) subagents.set(subagentKey(sessionId, subagentId), tokensPerMinute);
    },
    getSubagentSpeedTotal: (sessionId, subagentIds) =>
      subagentIds.reduce((sum, id) => sum + (subagents.get(subagentKey(sessionId, id)) ?? 0), 0),
  };
}
