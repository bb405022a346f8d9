import { useRef, useState } from 'react';
import { isAbort } from '../../../lib/coded-error';
import { OrvoRequestError } from '../../features/control-plane/clients/model/request-errors';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { keyOf, keysOf, type ApiKeyEntry } from './provider-records';
import { refusalText } from './refusal-text';
import { keyTexts as texts } from './texts';
import type { ProviderList } from './use-provider-list';

const nothing = { label: '', typedKey: '' };

/** What is being typed. It lives here until the computer has it, and nowhere else. */
export function useNewKey(provider: string, { entries, after }: ProviderList<ApiKeyEntry>) {
  const readKeys = useOrvoStore((state) => state.getApiKeyPool);
  const addApiKey = useOrvoStore((state) => state.addApiKey);
  const { busy, press } = usePress();
  const [typed, setTyped] = useState(nothing);
  const latest = useRef(typed);
  const [error, setError] = useState<string | null>(null);

  const add = async (entry: { readonly key: string; readonly label?: string }) => {
    const known = new Set(entries?.map(({ id }) => id));
    try {
      await addApiKey(provider, entry);
    } catch (failure) {
      if (failure instanceof OrvoRequestError || entries === null) throw failure;
      // Nobody knows whether it has arrived: the computer does.
      const keys = keysOf(await readKeys(provider));
      if (keys.every(({ id }) => known.has(id))) throw failure;
    }
  };
  const type = (next: typeof nothing) => {
    latest.current = next;
    setTyped(next);
  };
  return {
    ...typed,
    error,
    busy: busy !== null,
    onType(change: Partial<typeof nothing>) {
      type({ ...typed, ...change });
    },
    onAdd() {
      const key = keyOf(typed.typedKey);
      if (key === null) {
        setError(texts.refused);
        return;
      }
      const label = typed.label.trim();
      setError(null);
      void press('add', () => after(() => add(label === '' ? { key } : { key, label })), {
        done() {
          if (latest.current === typed) type(nothing);
        },
        failed(failure) {
          // What has been typed since then is another one.
          if (latest.current === typed && !isAbort(failure)) setError(refusalText(failure));
        },
      });
    },
  };
}
