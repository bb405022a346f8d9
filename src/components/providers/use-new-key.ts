import { useRef, useState } from 'react';
import { isAbort } from '../../../lib/coded-error';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { keyOf, type ApiKeyEntry } from './provider-records';
import { refusalText } from './refusal-text';
import { keyTexts as texts } from './texts';
import type { ProviderList } from './use-provider-list';

const nothing = { label: '', typedKey: '' };

/** What is being typed. It lives here until the computer has it, and nowhere else. */
export function useNewKey(provider: string, { entries, after }: ProviderList<ApiKeyEntry>) {
  const addApiKey = useOrvoStore((state) => state.addApiKey);
  const { busy, press } = usePress();
  const [typed, setTyped] = useState(nothing);
  const latest = useRef(typed);
  const [error, setError] = useState<string | null>(null);

  const add = (entry: { readonly key: string; readonly label?: string }) =>
    addApiKey(provider, entry, entries?.map(({ id }) => id) ?? null);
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
