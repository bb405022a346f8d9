// The model and thinking level for chats that have none of their own: one choice for the whole phone. A store that fails costs the user
// that choice, and nothing else.
import { isRecord, parseJson } from '../../../../lib/json';
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import type { SecureStore } from '../../../platform/secure-store/port';

export interface ChatDefaults {
  readonly selection?: ModelSelection;
  readonly thinkingLevel?: string;
}

const KEY = 'orvo.mobile.chat-defaults';

export function createChatDefaults(store: Pick<SecureStore, 'get' | 'set'>) {
  const saves = createSerialQueue();
  const load = async (): Promise<ChatDefaults> => {
    const stored = parseJson(await store.get(KEY).catch(() => null));
    return isRecord(stored) ? stored : {};
  };
  return {
    loadChatDefaults: load,
    /** Only what is named changes. Answers what counts from now on. */
    saveChatDefaults: (changed: ChatDefaults) =>
      saves.run(async () => {
        const defaults = { ...(await load()), ...changed };
        await store.set(KEY, JSON.stringify(defaults)).catch(() => undefined);
        return defaults;
      }),
  };
}
