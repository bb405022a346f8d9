// Speech for one draft. What is said arrives there also when its user has gone on to something else, and whoever sends the draft
// meanwhile waits for it.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { isRefusal } from '../../../../lib/write-or-find';
import { failureText } from '../../../features/control-plane/core/failure-text';
import { pcIdentityOf } from '../../../features/control-plane/core/owner-keys';
import type { Drafts } from '../../../features/control-plane/prompts/drafts/create-drafts';
import { MICROPHONE_REFUSED } from '../../../platform/recorder/port';
import { type ComposerEditor, type DraftContext, scopeOf } from '../composer-editor';
import { voiceTexts as texts } from '../texts';
import { createVoiceController, type Voice, type VoiceOptions } from './create-voice-controller';

interface DictationDeps extends Pick<VoiceOptions, 'recorder' | 'files' | 'clock' | 'appState'> {
  readonly drafts: Drafts;
  /** Whose computer writes speech down now. */
  readonly owner: () => string | null;
  readonly writeDown: (speech: Uint8Array, type: string) => Promise<string>;
}

/** The recording exists nowhere else. */
const MOST_TRIES = 3;

export function createDictation({ store, desk }: ComposerEditor, context: DraftContext | null, deps: DictationDeps): Voice {
  const { drafts, owner, writeDown, ...device } = deps;
  const { isCurrentScope, insert, props } = desk;
  let hasFailed = false;

  const transcribe = async (speech: Uint8Array, type: string, left = MOST_TRIES): Promise<string> => {
    const now = owner();
    if (context !== null && (now === null || pcIdentityOf(now) !== pcIdentityOf(context.ownerKey))) throw codedError('speech_of_another');
    try {
      return await writeDown(speech, type);
    } catch (error) {
      if (isRefusal(error) || left === 1) throw error;
      return transcribe(speech, type, left - 1);
    }
  };

  const voice = createVoiceController({
    ...device,
    transcribe: (speech, type) => transcribe(speech, type),
    async onText(text) {
      const isShown = props().focused && isCurrentScope(scopeOf(context)) && !store.getState().loading;
      if (isShown) insert(text);
      else if (context !== null) await drafts.changeComposerDraft(context.ownerKey, context.key, { kind: 'note', note: text });
    },
    onError(error) {
      hasFailed = true;
      // The computer refuses a recording with a number that tells nobody anything.
      const hasNumber = fieldsOf(error)['status'] !== undefined;
      props().report(hasNumber ? texts.failed : failureText(error, texts.failed, { [MICROPHONE_REFUSED]: texts.refused }));
    },
  });

  const isWritten = () =>
    new Promise<void>((resolve, reject) => {
      const leave = voice.store.subscribe(({ phase }) => {
        if (phase !== 'idle') return;
        leave();
        if (hasFailed) reject(codedError('speech_not_written'));
        else resolve();
      });
    });
  voice.store.subscribe(({ phase }, before) => {
    if (context === null || before.phase !== 'idle' || phase === 'idle') return;
    hasFailed = false;
    drafts.arrivals.expect(context, 'words', isWritten()).catch(() => undefined);
  });
  return voice;
}
