// Sends a prompt with its attachments, over the roads that these may take.
import type { Optional } from '../../../../../lib/json';
import { getRequestBudget } from '../../../../../lib/request-budget';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { persistedRuntimeConfig } from '../../core/runtime-config';
import type { PromptAttachment } from '../../prompts/model/prompt-attachment';
import type { EngineRequests } from '../engine-requests';
import type { EngineTransports } from '../engine-transports';
import { promptRoute, sentAttachment } from '../model/prompt-route';
import { engineCalls } from './engine-caller';

type PromptOptions = Optional<{
  attachments: readonly PromptAttachment[];
  /** Through the cloud, even while there is a data channel. */
  forceRelay: boolean;
  signal: AbortSignal;
  clientRequestId: string;
  model: ModelSelection;
  thinkingLevel: string | null;
  /** What the engine does with the prompt while the session works. */
  queue: string;
}>;

export const promptCalls = (engine: EngineRequests, transports: Pick<EngineTransports, 'getWebRtcTransport'>) =>
  engineCalls({
    sendPromptRich({ config, token }, sessionId: string, text: string, options: PromptOptions = {}) {
      const { attachments = [], forceRelay = false, signal, clientRequestId, model, thinkingLevel, queue } = options;
      const { cloudOnly, ...route } = promptRoute(attachments, forceRelay, transports.getWebRtcTransport() !== null);
      const prompt = {
        sessionID: sessionId,
        directory: config.workspacePath,
        text,
        projectionVersion: 1,
        clientRequestId,
        attachments: attachments.length > 0 ? attachments.map(sentAttachment) : undefined,
        model,
        thinkingLevel: thinkingLevel || undefined,
        queue,
      };
      return engine.operationRequest(
        cloudOnly ? persistedRuntimeConfig(config) : config,
        'agentApi.prompt',
        { sessionId },
        { ...route, token, workspace: config.workspacePath, budget: getRequestBudget(config), signal, body: JSON.stringify(prompt) },
      );
    },
  });
