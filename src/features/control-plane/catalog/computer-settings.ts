// What people look up and change on their computer from here: timers, usage, energy, and the accounts and keys of its providers.
//
// The keys are the user's. They go to the computer, unreadable on the way, and none stays on the phone.
import { fieldsOf, listOf, type JsonRecord } from '../../../../lib/json';
import { writeOrFind } from '../../../../lib/write-or-find';
import type { Computer } from '../clients/computer';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

/** For what the computer first has to ask others. */
const PREVIEW_MS = 30_000;

export function createComputerSettings(_core: Core, ask: Ask<'computer'>) {
  const read: Computer['read'] = (question) => ask.computer.read(question);
  const change = async (question: Parameters<Computer['write']>[0]): Promise<void> => {
    await ask.computer.write(question);
  };
  return {
    listTimers: () => read((calls) => calls.listTimers()),
    async getTimerDetail(timerId: string) {
      const { timer = null, runs } = fieldsOf(await read((calls) => calls.getTimerDetail(timerId)));
      return { timer, runs: listOf(runs) };
    },
    async getPcPowerMode() {
      const { mode, supported } = fieldsOf(await read((calls) => calls.getPowerMode()));
      return { mode: mode === 'never_on_ac' ? mode : 'default', supported: supported === true } as const;
    },
    getAgentUsageStats: (range: string) => read((calls) => calls.getAgentUsageStats(range)),
    /** Brings the computer's own records up to date. */
    syncAgentUsageNow: () => change((calls) => calls.syncAgentUsageNow()),
    exportSessionHtml: (sessionId: string) => read((calls) => calls.exportSessionHtml(sessionId)),
    async setPcPowerMode(mode: 'default' | 'never_on_ac'): Promise<void> {
      const find = async () => fieldsOf(await read((calls) => calls.getPowerMode()))['mode'] === mode || undefined;
      await writeOrFind<unknown>({ write: () => ask.computer.write((calls) => calls.setPowerMode(mode)), find });
    },

    getProviderAccounts: (provider: string) => read((calls) => calls.getProviderAccounts(provider)),
    disconnectProviderAccount: (provider: string, account: string) => change((calls) => calls.disconnectProviderAccount(provider, account)),
    setActiveProviderAccount: (provider: string, account: string) => change((calls) => calls.setActiveProviderAccount(provider, account)),
    enableProviderAccount: (provider: string, account: string) => change((calls) => calls.enableProviderAccount(provider, account)),

    getApiKeyPool: (provider: string) => read((calls) => calls.getApiKeyPool(provider)),
    async addApiKey(provider: string, key: JsonRecord): Promise<void> {
      await ask.computer.sealed((calls) => calls.addApiKey(provider, key));
    },
    /** The computer asks the provider for its models before it answers. */
    async addCustomProvider(provider: JsonRecord): Promise<void> {
      await ask.computer.sealed((calls) => calls.addCustomProvider(provider), PREVIEW_MS);
    },
    activateApiKey: (provider: string, key: string) => change((calls) => calls.activateApiKey(provider, key)),
    removeApiKey: (provider: string, key: string) => change((calls) => calls.removeApiKey(provider, key)),
    renameApiKey: (provider: string, key: string, label: string) => change((calls) => calls.renameApiKey(provider, key, label)),
  };
}
