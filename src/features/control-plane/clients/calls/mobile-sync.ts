// The reads that keep the phone in step: each asks only for what changed since the version that the phone holds.
import type { Optional } from '../../../../../lib/json';
import { negotiateBootstrapCapabilities } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type {
  MobileBootstrapQuery,
  MobileCatalogQuery,
  MobileMessagesQuery,
  MobileSessionsQuery,
} from '../../../../../shared/agent-contract/operation-paths';
import type { WorkBatchCursor } from '../../../../../shared/agent-contract/work-batch';
import { engineCalls } from './engine-caller';

type Cancellable<Query> = Query & Optional<{ signal: AbortSignal }>;

const PHONE_AND_PC = { readCutPrefix: ['phone', 'pc'], logEpoch: ['phone', 'pc'] } as const;

export const mobileSyncCalls = engineCalls({
  async readMobileBootstrap(pc, { signal, ...query }: Cancellable<MobileBootstrapQuery> = {}) {
    const options = { signal, meterTrigger: 'bootstrap' };
    const bootstrap = await pc.call('pcRuntimeClient.readMobileBootstrap', query, undefined, options);
    const { conditionalReads, listChanges, viewChanges, thinEvents } = bootstrap.capabilities;
    const declared = {
      phone: { readCutPrefix: true, logEpoch: true },
      pc: { readCutPrefix: conditionalReads || listChanges || viewChanges, logEpoch: thinEvents },
    };
    return { ...bootstrap, capabilities: negotiateBootstrapCapabilities(bootstrap.capabilities, declared, PHONE_AND_PC) };
  },
  readMobileModels: (pc, { signal, ...query }: Cancellable<MobileCatalogQuery> = {}) =>
    pc.call('pcRuntimeClient.readMobileModels', query, undefined, { signal, meterTrigger: 'catalog-open' }),
  readMobileProviders: (pc, { signal, ...query }: Cancellable<MobileCatalogQuery> = {}) =>
    pc.call('pcRuntimeClient.readMobileProviders', query, undefined, { signal, meterTrigger: 'catalog-open' }),
  readMobileSessions: (pc, { signal, ...query }: Cancellable<MobileSessionsQuery> = {}) =>
    pc.call('pcRuntimeClient.readMobileSessions', query, undefined, { signal, meterTrigger: 'list-sync' }),
  readMobileMessages: (pc, sessionId: string, query: Omit<MobileMessagesQuery, 'sessionId'> = {}, timeoutMs?: number) =>
    pc.call('pcRuntimeClient.readMobileMessages', { ...query, sessionId }, undefined, { timeoutMs, meterTrigger: 'window-sync' }),
  /** `cursors` says per session where the phone stands. */
  readWorkBatch: (pc, cursors?: Readonly<Record<string, WorkBatchCursor>>, signal?: AbortSignal, sessionId?: string) =>
    pc.call('pcRuntimeClient.readWorkBatch', { cursors, sessionId }, undefined, { signal, meterTrigger: 'list-sync' }),
});
