import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryRuntime } from '../../../../tests/memory-runtime';
import { owner } from '../../../../tests/sample-draft';
import { createMemoryAppState } from '../../../platform/app-state/memory';
import type { Recorder } from '../../../platform/recorder/port';
import { createComposerEditor } from '../composer-editor';
import { createSender } from '../send-draft';
import { voiceTexts as texts } from '../texts';
import { createDictation } from './create-dictation';

const context = { ownerKey: owner, key: 'home:/w' };

/** Somebody has typed "see" and speaks a second. `answers`: what the computer makes of it, try by try, each after two seconds. */
async function speak(...answers: readonly (string | Error)[]) {
  const clock = createManualClock();
  const { deps, files } = createMemoryRuntime(undefined, {}, { clock });
  const { drafts } = deps;
  const editor = createComposerEditor(drafts);
  const told: string[] = [];
  const props = { context, focused: true, report: (text: string) => void told.push(text) };
  editor.place(props);
  await clock.advance(500);
  editor.write('see ', 4);
  const recorder: Recorder = {
    start: () =>
      Promise.resolve({
        level: () => -20,
        stop() {
          const uri = `${files.cacheDirectory}speech`;
          files.writeText(uri, 'a');
          return Promise.resolve(uri);
        },
        discard: () => Promise.resolve(),
      }),
  };
  const left = [...answers];
  const writeDown = async () => {
    await new Promise<void>((resolve) => clock.schedule(resolve, 2000));
    const answer = left.shift();
    if (typeof answer === 'string') return answer;
    throw answer ?? new Error('asked too often');
  };
  const voice = createDictation(editor, context, {
    recorder,
    files,
    clock,
    appState: createMemoryAppState(),
    drafts,
    owner: () => owner,
    writeDown,
  });
  await voice.begin();
  await clock.advance(1000);
  voice.end();
  const sent: string[] = [];
  const send = createSender(editor, drafts, { admit: () => Promise.resolve(null), stage: (one) => Promise.resolve(one) });
  return {
    told,
    sent,
    written: () => editor.store.getState().text,
    press: () => void send((text) => void sent.push(text)),
    goOn: () => {
      editor.place({ ...props, context: { ...context, key: 'home:/x' } });
    },
    comeBack: () => {
      editor.place(props);
    },
    wait: clock.advance,
  };
}

it('sends what was said with what was typed, however long it takes to be written down', async () => {
  const { press, wait, sent, written, told } = await speak(new Error('lost'), 'this');
  press();
  await wait(3000);
  expect(sent).toEqual([]);
  await wait(3000);
  expect([sent, written(), told]).toEqual([['see this'], '', []]);
});

it('puts what was said where it was said, though the user has gone on', async () => {
  const { goOn, comeBack, wait, written } = await speak('this');
  goOn();
  await wait(3000);
  expect(written()).toBe('');
  comeBack();
  await wait(500);
  expect(written()).toBe('see \nthis');
});

it('sends nothing without what was said when the computer refuses to write it down', async () => {
  const { press, wait, sent, written, told } = await speak(Object.assign(new Error('no'), { status: 422 }));
  press();
  await wait(6000);
  expect([sent, written(), told]).toEqual([[], 'see ', [texts.failed]]);
});
