import { usePress } from '../page-work/use-press';
import { useOrvoStore, useCore } from '../shell/app-core';
import { chosenComputerOf } from '../shell/chosen-computer';
import { tellFailure } from '../status/tell-failure';
import { refusalText } from './refusal-text';
import type { ProviderList } from './use-provider-list';

/** What a button does to one entry of a list. The newest press counts: a failure of an older one is not told. */
export function useListPress<Entry>({ after }: Pick<ProviderList<Entry>, 'after'>) {
  const { store } = useCore();
  const { busy, press } = usePress<string>();
  const owner = useOrvoStore(chosenComputerOf);
  const act = (id: string, change: () => Promise<unknown>, failure: string) => {
    // A question may have stood there while another computer was chosen.
    if (chosenComputerOf(store.getState()) !== owner) return;
    const failed = (error: unknown) => {
      tellFailure(error, failure, refusalText(error));
    };
    void press(id, () => after(change), { failed, takesOver: true });
  };
  return { busy, act };
}
