// What people change at the providers of their computer's models: accounts, keys, and providers of their own.
//
// The keys are the user's. They go to the computer, unreadable on the way, and none stays on the phone.
import { fieldsOf, idOf, isText, listOf, type JsonRecord } from '../../../../lib/json';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

/** For what the computer first has to ask the provider. */
const ASKING_MS = 30_000;

const isInUse = (account: JsonRecord) => !isText(account['disabledCause']);

export function createProviderSettings({ read }: Core, ask: Ask<'computer' | 'catalog'>) {
  const { computer, catalog } = ask;
  const accountsOf = async (provider: string) => listOf(await computer.read((calls) => calls.getProviderAccounts(provider))).map(fieldsOf);
  const keysOf = async (provider: string) => listOf(await computer.read((calls) => calls.getApiKeyPool(provider))).map(fieldsOf);
  const find = (entries: readonly JsonRecord[], id: string) => entries.find((entry) => idOf(entry['id']) === id);
  const customProviders = () => read().catalogContents?.providers.filter(({ kind }) => kind === 'custom') ?? [];
  /** The change has been made: contents that cannot be read now come with the next event. */
  const follow = () => catalog.changed('providers').catch(() => undefined);

  return {
    getProviderAccounts: (provider: string) => computer.read((calls) => calls.getProviderAccounts(provider)),
    disconnectProviderAccount: (provider: string, account: string) =>
      computer.write<unknown>(
        (calls) => calls.disconnectProviderAccount(provider, account),
        async () => find(await accountsOf(provider), account) === undefined || undefined,
      ),
    setActiveProviderAccount: (provider: string, account: string) =>
      computer.write<unknown>(
        (calls) => calls.setActiveProviderAccount(provider, account),
        async () => idOf((await accountsOf(provider)).find(isInUse)?.['id']) === account || undefined,
      ),
    enableProviderAccount: (provider: string, account: string) =>
      computer.write<unknown>(
        (calls) => calls.enableProviderAccount(provider, account),
        async () => find((await accountsOf(provider)).filter(isInUse), account),
      ),

    getApiKeyPool: (provider: string) => computer.read((calls) => calls.getApiKeyPool(provider)),
    /** `known`: the ids of the keys that were there before; null when nobody has read them, and a new one cannot be told from them. */
    addApiKey: (provider: string, key: JsonRecord, known: readonly string[] | null) =>
      computer.sealedWrite<unknown>(
        (calls) => calls.addApiKey(provider, key),
        known === null ? undefined : async () => (await keysOf(provider)).find(({ id }) => !known.includes(idOf(id))),
      ),
    activateApiKey: (provider: string, key: string) =>
      computer.write<unknown>(
        (calls) => calls.activateApiKey(provider, key),
        async () => find(await keysOf(provider), key)?.['isCurrent'] === true || undefined,
      ),
    removeApiKey: (provider: string, key: string) =>
      computer.write<unknown>(
        (calls) => calls.removeApiKey(provider, key),
        async () => find(await keysOf(provider), key) === undefined || undefined,
      ),
    renameApiKey: (provider: string, key: string, label: string) =>
      computer.write<unknown>(
        (calls) => calls.renameApiKey(provider, key, label),
        async () => find(await keysOf(provider), key)?.['label'] === label || undefined,
      ),

    async addCustomProvider(provider: JsonRecord & { readonly name: string }): Promise<void> {
      const ofThisName = () => customProviders().filter(({ name }) => name === provider.name).length;
      const before = ofThisName();
      const look = async () => {
        await catalog.changed('providers');
        return ofThisName() > before || undefined;
      };
      await computer.sealedWrite<unknown>((calls) => calls.addCustomProvider(provider), look, ASKING_MS);
      await follow();
    },
    async removeCustomProvider(id: string): Promise<void> {
      const look = async () => {
        await catalog.changed('providers');
        return customProviders().every((one) => one.id !== id) || undefined;
      };
      await computer.write<unknown>((calls) => calls.disconnectCustomProvider(id), look);
      await follow();
    },
    /** Answers all its models: which of them the computer offers. */
    async offerModel(provider: string, model: string, offered: boolean): Promise<readonly unknown[]> {
      const look = async () => {
        const models = await computer.read((calls) => calls.getCustomProviderModelSelection(provider));
        return (find(models.map(fieldsOf), model)?.['selected'] === true) === offered ? models : undefined;
      };
      const models = await computer.write((calls) => calls.setCustomProviderModelSelected(provider, model, offered), look);
      await follow();
      return models;
    },
    /** Has the computer ask its provider anew. Nobody can tell old models from new ones. */
    refreshProviderModels: (id: string) => computer.write((calls) => calls.refreshCustomProviderModels(id), undefined, ASKING_MS),
  };
}
