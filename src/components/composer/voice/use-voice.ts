import { useLayoutEffect, useState } from 'react';
import type { StoreApi } from 'zustand';
import { fieldsOf } from '../../../../lib/json';
import { failureText } from '../../../features/control-plane/core/failure-text';
import { appState } from '../../../platform/app-state';
import { clock } from '../../../platform/clock';
import { files } from '../../../platform/files';
import { recorder } from '../../../platform/recorder';
import { MICROPHONE_REFUSED } from '../../../platform/recorder/port';
import { useCore } from '../../shell/app-core';
import type { ComposerEditor, EditorState } from '../composer-editor';
import { voiceTexts as texts } from '../texts';
import { createVoiceController, type Voice } from './create-voice-controller';

/** What is edited while a prompt is being sent would stop the send. */
const sent = ({ getState, subscribe }: StoreApi<EditorState>): Promise<void> =>
  new Promise((resolve) => {
    if (getState().sending === 'no') {
      resolve();
      return;
    }
    const leave = subscribe(({ sending }) => {
      if (sending !== 'no') return;
      leave();
      resolve();
    });
  });

/** Speech for the composer. What is said belongs to the draft in which the press began: it arrives there or nowhere. */
export function useVoice(editor: ComposerEditor, visit: string): Voice {
  const { store } = useCore();
  const [voice] = useState(() => {
    const { guard, insert, props } = editor.desk;
    return createVoiceController({
      recorder,
      files,
      clock,
      appState,
      transcribe: (speech, type) => store.getState().writeDown(speech, type),
      async onText(text) {
        const draft = guard.capture();
        await sent(editor.store);
        if (guard.sameOwner(draft)) insert(text);
      },
      onError(error) {
        // The computer refuses a recording with a number that tells nobody anything.
        const isRefusal = fieldsOf(error)['status'] !== undefined;
        props().report(isRefusal ? texts.failed : failureText(error, texts.failed, { [MICROPHONE_REFUSED]: texts.refused }));
      },
    });
  });
  useLayoutEffect(() => voice.cancel, [voice, visit]);
  return voice;
}
