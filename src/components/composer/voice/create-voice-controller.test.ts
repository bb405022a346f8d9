import { expect, test } from 'vitest';
import { codedError } from '../../../../lib/coded-error';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryAppState } from '../../../platform/app-state/memory';
import { createMemoryFiles } from '../../../platform/files/memory';
import { SILENCE_DB, type Recorder } from '../../../platform/recorder/port';
import { createVoiceController } from './create-voice-controller';

function later<T>() {
  let resolve = (_value: T) => undefined as void;
  const promise = new Promise<T>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

/** A phone into which somebody speaks: each recording holds its number, and `writing` says how the computer answers it. */
function phone(writing: Readonly<Record<string, () => Promise<string>>> = {}) {
  const clock = createManualClock();
  const files = createMemoryFiles();
  const appState = createMemoryAppState();
  const heard: string[] = [];
  const world = { decibels: -20, answer: () => Promise.resolve(), open: 0, made: 0 };
  const recorder: Recorder = {
    async start(signal) {
      await world.answer();
      signal.throwIfAborted();
      world.open++;
      const uri = `${files.cacheDirectory}speech-${++world.made}.m4a`;
      const said = `${world.made}`;
      const end = () => {
        world.open--;
        return Promise.resolve();
      };
      return {
        level: () => world.decibels,
        async stop() {
          await end();
          files.writeText(uri, said);
          return uri;
        },
        discard: end,
      };
    },
  };
  const voice = createVoiceController({
    recorder,
    files,
    clock,
    appState,
    transcribe: async (speech) => {
      const piece = new TextDecoder().decode(speech);
      return (await writing[piece]?.()) ?? `  piece ${piece} `;
    },
    onText: (text) => void heard.push(text),
    onError: (error) => void heard.push(error instanceof Error ? error.message : 'no error'),
  });
  const left = () => files.list(files.cacheDirectory).filter((name) => name.startsWith('speech'));
  return { voice, world, heard, hold: clock.advance, settle: clock.settle, appState, left, phase: () => voice.store.getState().phase };
}

test('what is said before a pause arrives while the next is spoken, in order, and one refusal stops no other', async () => {
  const late = later<string>();
  const { voice, world, heard, hold, settle, left, phase } = phone({
    1: () => late.promise,
    2: () => Promise.reject(new Error('refused')),
  });
  expect(await voice.begin()).toBe(true);
  expect(await voice.begin()).toBe(true);
  for (const decibels of [-20, SILENCE_DB, -20, SILENCE_DB, -20]) {
    world.decibels = decibels;
    await hold(840);
  }
  expect(heard).toEqual([]);
  late.resolve('first');
  await settle();
  expect([heard, phase()]).toEqual([['first', 'refused'], 'recording']);
  voice.end();
  await settle();
  expect([heard, phase(), world.open, left()]).toEqual([['first', 'refused', 'piece 3'], 'idle', 0, []]);
});

test('nothing records once the finger has left, whatever the press was still waiting for', async () => {
  const question = later<undefined>();
  const { voice, world, heard, hold, settle, phase, appState } = phone();
  world.answer = () => question.promise;
  const begun = voice.begin();
  voice.end();
  question.resolve(undefined);
  expect([await begun, world.open, phase()]).toEqual([false, 0, 'idle']);

  world.answer = () => Promise.reject(codedError('microphone_refused'));
  expect([await voice.begin(), heard, phase()]).toEqual([false, ['microphone_refused'], 'idle']);

  world.answer = () => Promise.resolve();
  await voice.begin();
  await hold(240);
  voice.end();
  await settle();
  expect([heard.length, world.open, phase()]).toEqual([1, 0, 'idle']);

  await voice.begin();
  await hold(600);
  appState.set('background');
  appState.set('active');
  await settle();
  expect([heard.at(-1), world.open, phase()]).toEqual(['piece 2', 0, 'idle']);
});

test('a recording that cannot go on says so and keeps what was said', async () => {
  const { voice, world, heard, hold, phase } = phone();
  await voice.begin();
  await hold(720);
  world.answer = () => Promise.reject(codedError('recorder_busy'));
  world.decibels = SILENCE_DB;
  await hold(840);
  expect([heard, phase()]).toEqual([['recorder_busy', 'piece 1'], 'idle']);
});
