// Everything that the app asks of the user's computer, and of the cloud server's records of computers.
//
// Each method takes the configuration and the token of the present connection and makes one call. Nothing is remembered.
import type { Clock } from '../../../../lib/clock';
import type { Random } from '../../../../lib/random';
import { buildOperation } from '../../../../shared/agent-contract/operations';
import type { RuntimeConfig } from '../core/runtime-config';
import { assetCalls } from './calls/assets';
import { computerCalls } from './calls/computer';
import { publish } from './calls/engine-caller';
import { interactionCalls } from './calls/interactions';
import { marketCalls } from './calls/market';
import { miniAppCalls, type MiniAppCallsDeps } from './calls/mini-apps';
import { mobileSyncCalls } from './calls/mobile-sync';
import { modelCalls } from './calls/models';
import { promptCalls } from './calls/prompts';
import { sessionCalls, type SessionCallsDeps } from './calls/sessions';
import { workspaceCalls } from './calls/workspaces';
import { addressOperation } from './model/engine-address';

interface PcRuntimeClientDeps extends SessionCallsDeps, MiniAppCallsDeps {
  readonly clock: Clock;
  readonly random: Random;
}

export function createPcRuntimeClient(deps: PcRuntimeClientDeps) {
  const { engine, clock, random, transports } = deps;
  const methods = {
    ...sessionCalls(deps),
    ...promptCalls(engine, transports),
    ...interactionCalls,
    ...workspaceCalls,
    ...modelCalls,
    ...computerCalls(clock, random),
    ...mobileSyncCalls,
    ...miniAppCalls(deps),
    ...marketCalls,
    ...assetCalls,
  };
  return {
    ...publish(methods, engine),
    /** Where the bytes of an upload go; whoever uploads sends them there. */
    assetUploadChunkBinaryUrl(config: RuntimeConfig, uploadId: string, offset: number): string {
      const { baseUrl, path } = addressOperation(config, buildOperation('pcRuntimeClient.assetUploadChunkBinaryUrl', { uploadId, offset }));
      return `${baseUrl}${path}`;
    },
  };
}

export type PcRuntimeClient = ReturnType<typeof createPcRuntimeClient>;
