import { useLayoutEffect, useState } from 'react';
import { snapshotOwnerFromState } from '../../../features/control-plane/core/snapshot-owner';
import { appState } from '../../../platform/app-state';
import { clock } from '../../../platform/clock';
import { files } from '../../../platform/files';
import { recorder } from '../../../platform/recorder';
import { useCore } from '../../shell/app-core';
import { type ComposerEditor, type DraftContext, scopeOf } from '../composer-editor';
import { createDictation } from './create-dictation';
import type { Voice } from './create-voice-controller';

/** Each draft has its own. Whoever leaves it has ended the press. */
export function useVoice(editor: ComposerEditor, context: DraftContext | null, focused: boolean): Voice {
  const { drafts, store } = useCore();
  const scope = scopeOf(context);
  const create = () => {
    const { writeDown } = store.getState();
    const owner = () => snapshotOwnerFromState(store.getState());
    return { scope, voice: createDictation(editor, context, { recorder, files, clock, appState, drafts, owner, writeDown }) };
  };
  const [own, setOwn] = useState(create);
  if (own.scope !== scope) setOwn(create);
  const { voice } = own;
  useLayoutEffect(() => voice.end, [voice, focused]);
  return voice;
}
