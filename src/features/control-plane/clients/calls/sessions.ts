// The sessions of the computer: their list, their messages and settings, and the way to stop what runs in them.
import type { Clock } from '../../../../../lib/clock';
import { abortError } from '../../../../../lib/coded-error';
import { fieldsOf, listOf, textOr, type JsonRecord, type Optional } from '../../../../../lib/json';
import { bindRequestBudget, DEFAULT_REQUEST_TIMEOUT_MS, getRequestBudget, RequestBudget } from '../../../../../lib/request-budget';
import { AgentContractError } from '../../../../../shared/agent-contract/agent-contract-error';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import type { SessionListPage } from '../../../../../shared/agent-contract/session-list-page';
import type { EngineRequestOptions } from '../engine-request-options';
import type { EngineRequests, ReadEpoch } from '../engine-requests';
import { engineCalls } from './engine-caller';

type NewSession = Optional<{
  /** Lets the engine recognise a repeat. */
  clientRequestId: string;
  prepared: boolean;
  model: ModelSelection;
  thinkingLevel: string | null;
  signal: AbortSignal;
}>;

type PageOptions = Optional<{ limit: number; cursor: string }>;

const PAGE_SIZE = 50;

export interface SessionCallsDeps {
  readonly engine: EngineRequests;
  readonly clock: Clock;
  readonly currentReadEpoch: () => ReadEpoch;
}

export const sessionCalls = ({ engine, clock, currentReadEpoch }: SessionCallsDeps) =>
  engineCalls({
    /** All sessions of the computer. All pages together stay within one time limit. */
    async listSessions({ config, token }) {
      const epoch = currentReadEpoch();
      const bound = getRequestBudget(config);
      const budget = bound ?? new RequestBudget(clock, DEFAULT_REQUEST_TIMEOUT_MS, [epoch.signal]);
      const within = bindRequestBudget(config, budget);
      const checkEpoch = () => {
        if (currentReadEpoch().id !== epoch.id || epoch.signal.aborted) throw abortError('stale_read_cancelled');
      };
      const sessions: SessionListPage['sessions'][number][] = [];
      const seen = new Set<string>();
      let cursor: string | undefined;
      try {
        do {
          checkEpoch();
          const params = { workspace: 'all', limit: PAGE_SIZE, cursor };
          const page = await engine.operationRequest(within, 'agentApi.listSessions', params, { token, signal: epoch.signal });
          checkEpoch();
          sessions.push(...page.sessions);
          // An empty cursor is sent as none: the next page would be the first again.
          cursor = page.nextCursor || undefined;
          if (cursor !== undefined && seen.has(cursor)) throw new AgentContractError('session_list_cursor_loop');
          if (cursor !== undefined) seen.add(cursor);
        } while (cursor !== undefined);
        return { sessions };
      } finally {
        if (bound === undefined) budget.dispose();
      }
    },
    listSessionStatuses: (pc) => pc.inWorkspace('pcRuntimeClient.listSessionStatuses', {}),
    createSession(pc, title: string, { clientRequestId, prepared, model, thinkingLevel, signal }: NewSession = {}) {
      const session = {
        directory: pc.config.workspacePath,
        title: title || undefined,
        clientRequestId: clientRequestId || undefined,
        prepared,
        model,
        thinkingLevel: thinkingLevel ?? undefined,
      };
      return pc.inWorkspace('agentApi.createSession', {}, session, { signal });
    },
    renameSession: (pc, sessionId: string, title: string) => pc.inWorkspace('pcRuntimeClient.renameSession', { sessionId }, { title }),
    deleteSession: (pc, sessionId: string) => pc.inWorkspace('pcRuntimeClient.deleteSession', { sessionId }),
    exportSessionHtml: async (pc, id: string) => String(await pc.inWorkspace('agentApi.exportHtml', { id }, undefined, { rawText: true })),
    getAgentSessionDetail: (pc, sessionId: string) => pc.inWorkspace('agentApi.getSession', { sessionId }),
    getSessionRuntimeCapabilities: (pc, sessionId: string, signal?: AbortSignal) =>
      pc.inWorkspace('agentApi.getSessionRuntimeCapabilities', { sessionId }, undefined, { signal }),
    setSessionModel: (pc, id: string, { providerId, modelId }: ModelSelection, extra?: JsonRecord) =>
      pc.inWorkspace('agentApi.setSessionModel', { id }, { providerId, modelId, ...extra }),
    setSessionThinkingLevel: (pc, id: string, level: string, extra?: JsonRecord) =>
      pc.inWorkspace('agentApi.setSessionThinkingLevel', { id }, { level, ...extra }),
    loadMessages: (
      pc,
      sessionID: string,
      { onBytes, timeoutMs, ...page }: PageOptions & Pick<EngineRequestOptions, 'onBytes' | 'timeoutMs'> = {},
    ) => pc.inWorkspace('pcRuntimeClient.loadMessages', { sessionID, ...page }, undefined, { onBytes, timeoutMs }),
    loadArchiveMessages: (pc, id: string, compactionId: string, opts: PageOptions = {}) =>
      pc.inWorkspace('agentApi.getArchiveMessages', { id, compactionId, opts }),
    abortPrompt: (pc, sessionId: string, stopActionId?: string, afterStopActionId?: string, ownerEpoch?: number) =>
      pc.inWorkspace('agentApi.abort', { sessionId }, stopActionId ? { stopActionId, afterStopActionId, ownerEpoch } : undefined),
    abortSubagent: (pc, sessionId: string, subagentId: string) => pc.inWorkspace('agentApi.subagentAbort', { sessionId, subagentId }),
    deleteQueuedMessage: (pc, sessionId: string, messageId: string) =>
      pc.inWorkspace('agentApi.recallQueuedMessage', { sessionId, messageId }),
    drainQueuedMessages: (pc, sessionId: string) => pc.inWorkspace('agentApi.drainQueuedMessages', { sessionId }),
    loadQueueSnapshot: (pc, sessionId: string) => pc.inWorkspace('agentApi.loadQueueSnapshot', { sessionId }),
    async listSessionTodos(pc, sessionID: string) {
      const { todos } = fieldsOf(await pc.inWorkspace('pcRuntimeClient.listSessionTodos', { sessionID }));
      return listOf(todos).map((todo) => {
        const { title, content, status } = fieldsOf(todo);
        return { content: (textOr(title, '') || textOr(content, '')).trim(), status: textOr(status, '') || 'pending' };
      });
    },
    openHistoryAttachment: (pc, assetId: string, action: string, signal?: AbortSignal, offset?: number) =>
      pc.call('pcRuntimeClient.openHistoryAttachment', {}, { assetId, action, offset }, { signal, meterTrigger: 'attachment' }),
  });
