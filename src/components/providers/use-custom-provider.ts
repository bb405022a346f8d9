import type { MobileProviderSummary } from '../../../shared/agent-contract/mobile-sync/catalog';
import { usePress } from '../page-work/use-press';
import { useCore, useOrvoStore } from '../shell/app-core';
import { chosenComputerOf } from '../shell/chosen-computer';
import { askFirst } from './ask-first';
import { offeredModelsOf, type OfferedModel } from './provider-records';
import { customTexts as texts, providerTexts } from './texts';
import { useProviderList } from './use-provider-list';

/** One thing of a kind at a time, whichever provider it is for. */
export interface CustomProviderWork {
  readonly selecting: ReturnType<typeof usePress<string>>;
  readonly refreshing: ReturnType<typeof usePress<string>>;
  /** Null: what was wrong before does not matter any more. */
  readonly tell: (failure: unknown) => void;
}

/** The models of a provider that the user has added, read while it is `open`, and what can be done with it. */
export function useCustomProvider({ id, name }: MobileProviderSummary, open: boolean, { selecting, refreshing, tell }: CustomProviderWork) {
  const { store } = useCore();
  const owner = useOrvoStore(chosenComputerOf);
  const readComputer = useOrvoStore((state) => state.readComputer);
  const offerModel = useOrvoStore((state) => state.offerModel);
  const refreshModels = useOrvoStore((state) => state.refreshProviderModels);
  const removeProvider = useOrvoStore((state) => state.removeCustomProvider);
  const refreshCatalog = useOrvoStore((state) => state.refreshCatalog);
  const removing = usePress();
  const models = useProviderList(
    async () => offeredModelsOf(await readComputer((calls) => calls.getCustomProviderModelSelection(id))),
    open,
  );

  const select = ({ id: model, selected }: OfferedModel) => {
    tell(null);
    const change = async () => {
      models.take(offeredModelsOf(await offerModel(id, model, !selected)));
    };
    void selecting.press(`${id}/${model}`, change, { failed: tell });
  };
  const refresh = () => {
    tell(null);
    const change = async () => {
      await models.after(() => refreshModels(id));
      await refreshCatalog();
    };
    void refreshing.press(id, change, { failed: tell });
  };
  const remove = () => {
    // The question may have stood there while another computer was chosen.
    if (chosenComputerOf(store.getState()) !== owner) return;
    void removing.press('remove', () => removeProvider(id), { failed: tell });
  };
  const askToRemove = () => {
    askFirst(texts.removeTitle, texts.removeQuestion(name), { text: providerTexts.remove, style: 'destructive', onPress: remove });
  };
  return { models, isRemoving: removing.busy !== null, select, refresh, askToRemove };
}
