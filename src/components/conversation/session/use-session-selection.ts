import { useState } from 'react';
import { present } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import { isDraftSelection, type DraftSelection } from '../../../features/control-plane/prompts/model/draft-selection';
import type { DraftContext } from '../../composer/composer-editor';
import { useRead } from '../../page-work/use-read';
import { useOrvoStore } from '../../shell/app-core';

interface RestoredDraft extends DraftContext {
  readonly draftSelection?: unknown;
}

/**
 * The model and thinking level that the next prompt is written for: the session's own, else those that the draft was written with, else
 * the defaults that were chosen on this phone.
 */
export function useSessionSelection(sessionId: string, context: DraftContext | null) {
  const model = useOrvoStore(({ sessionModelById }) => entryOf(sessionModelById, sessionId));
  const thinkingLevel = useOrvoStore(({ sessionThinkingById }) => entryOf(sessionThinkingById, sessionId));
  const defaults = useDefaults(model === undefined || thinkingLevel === undefined);
  const [drafted, setDrafted] = useState<(DraftContext & { readonly selection: DraftSelection }) | null>(null);
  const isOwn = (draft: DraftContext) => draft.ownerKey === context?.ownerKey && draft.key === context.key;
  const known = drafted !== null && isOwn(drafted) ? drafted.selection : undefined;
  const level = thinkingLevel ?? known?.thinkingLevel ?? defaults?.thinkingLevel;
  const chosen = model ?? known?.model ?? defaults?.model ?? null;
  const selection: DraftSelection = { model: chosen, ...(level === undefined ? {} : { thinkingLevel: level }) };
  return {
    selection,
    restore({ ownerKey, key, draftSelection }: RestoredDraft) {
      if (isOwn({ ownerKey, key }) && isDraftSelection(draftSelection)) setDrafted({ ownerKey, key, selection: draftSelection });
    },
  };
}

function useDefaults(isWanted: boolean): DraftSelection | null {
  const loadChatDefaults = useOrvoStore((state) => state.loadChatDefaults);
  const { data } = useRead(loadChatDefaults, isWanted);
  const defaults = { model: data?.selection ?? null, ...present({ thinkingLevel: data?.thinkingLevel }) };
  // They come as they were stored.
  return isDraftSelection(defaults) ? defaults : null;
}
