import { isAbort } from '../../../lib/coded-error';
import { writeOrFind } from '../../../lib/write-or-find';
import { showDialog } from '../../platform/dialog';
import { usePress } from '../page-work/use-press';
import { useOrvoStore, useCore } from '../shell/app-core';
import { chosenComputerOf } from '../shell/chosen-computer';
import { refusalText } from './refusal-text';
import type { ProviderList } from './use-provider-list';

/** What a button does to one entry of a list. The newest press counts: of an older one nobody hears. */
export function useListPress<Entry>({ after, look }: Pick<ProviderList<Entry>, 'after' | 'look'>) {
  const { store } = useCore();
  const { busy, press } = usePress<string>();
  const owner = useOrvoStore(chosenComputerOf);
  /** `isDone` says of the list whether the change is in it. */
  const act = (id: string, write: () => Promise<unknown>, isDone: (entries: readonly Entry[]) => boolean, failure: string) => {
    // A question may have stood there while another computer was chosen.
    if (chosenComputerOf(store.getState()) !== owner) return;
    const failed = (error: unknown) => {
      if (!isAbort(error)) showDialog({ title: failure, message: refusalText(error) });
    };
    const change = () => writeOrFind({ write, find: async () => isDone(await look()) || undefined });
    void press(id, () => after(change), { failed, takesOver: true });
  };
  return { busy, act };
}
