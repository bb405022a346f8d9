import { useState } from 'react';
import { isSameModel } from '../../../shared/agent-contract/home-defaults';
import type { ChatDefaults } from '../../features/control-plane/storage/chat-defaults';
import { usePress } from '../page-work/use-press';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { tellFailure } from '../status/tell-failure';
import { refusalText } from './refusal-text';
import { shownDefaults, type ChosenDefaults } from './shown-defaults';
import { providerTexts as texts } from './texts';

/** With which model and thinking level the computer starts what has no choice of its own, and how that is changed. */
export function useChatDefaults() {
  const defaults = useOrvoStore((state) => state.catalogContents?.defaults);
  const loadChatDefaults = useOrvoStore((state) => state.loadChatDefaults);
  const changeDefaults = useOrvoStore((state) => state.changeDefaults);
  const { busy, press } = usePress();
  const { data: own } = useRead<ChatDefaults>(loadChatDefaults, true);
  const [chosen, setChosen] = useState<ChosenDefaults | null>(null);

  const { selection: model, thinkingLevel } = shownDefaults(defaults, own, chosen, busy !== null);
  const models = useOrvoStore((state) => state.agentCatalog?.models);
  // There may be thousands: they are looked through when they or the choice have changed, not with every change of the store.
  const listed = () => models?.find((one) => isSameModel(one, model))?.label ?? model?.modelId;
  const label = defaults?.status === 'ready' && isSameModel(model, defaults.selection) ? defaults.label : listed();
  const without = { ready: texts.reading, unset: texts.unset, error: texts.unavailable };
  return {
    model,
    modelText: label ?? without[defaults?.status ?? 'ready'],
    level: thinkingLevel ?? 'max',
    saving: busy !== null,
    choose(choice: ChatDefaults) {
      setChosen({ ...choice, before: defaults });
      void press('save', () => changeDefaults(choice), {
        failed(error) {
          setChosen(null);
          tellFailure(error, texts.notSaved, refusalText(error, texts.notWritten));
        },
      });
    },
  };
}
