import { expect, it } from 'vitest';
import { codedError } from '../../../../lib/coded-error';
import { createMemoryFiles } from '../../../platform/files/memory';
import { createMemoryRecorder } from '../../../platform/recorder/memory';
import { MICROPHONE_REFUSED, type Recorder } from '../../../platform/recorder/port';
import type { Core } from '../../control-plane/runtime/core';
import { createAppRecorder } from './app-recorder';

/** `asked` settles when the user has answered whether the app may listen. */
function openRecorder(asked: () => Promise<void> = () => Promise.resolve()) {
  const files = createMemoryFiles();
  const microphone = createMemoryRecorder(files);
  let open = 0;
  const recorder: Recorder = {
    async start(signal) {
      await asked();
      const recording = await microphone.start(new AbortController().signal);
      signal.throwIfAborted();
      open++;
      const end = <Result>(result: Promise<Result>) => (open--, result);
      return { ...recording, stop: () => end(recording.stop()), discard: () => end(recording.discard()) };
    },
  };
  const core = { clock: { wall: () => 7 }, deps: { platform: { recorder, files } } } as unknown as Core;
  return { ...createAppRecorder(core), open: () => open, left: () => files.list(files.cacheDirectory) };
}
const life = () => new AbortController();

it('records for one app at a time, and keeps what could not be sent for another try', async () => {
  const { start, stop, left } = openRecorder();
  await start('echo', life().signal);
  await expect(start('other', life().signal)).rejects.toThrow('bad_state');
  await expect(stop('other', () => Promise.resolve())).rejects.toThrow('bad_state');
  await expect(stop('echo', () => Promise.reject(new Error('no road')))).rejects.toThrow('no road');
  await start('other', life().signal);
  await expect(start('echo', life().signal)).rejects.toThrow('bad_state');
  await stop('other', () => Promise.resolve());
  expect(await stop('echo', ({ name, mime }) => Promise.resolve([name, mime]))).toEqual(['voice-7.m4a', 'audio/mp4']);
  expect(left()).toEqual([]);
});

it('ends with the app, even if the user allows it only then', async () => {
  let allow = () => undefined as void;
  const { start, open } = openRecorder(() => new Promise((resolve) => (allow = resolve)));
  const echo = life();
  const started = start('echo', echo.signal);
  echo.abort();
  const other = life();
  allow();
  await expect(started).rejects.toThrow('recorder_error');
  const next = start('other', other.signal);
  allow();
  await next;
  expect(open()).toBe(1);
  other.abort();
  expect(open()).toBe(0);
});

it('listens to nobody once its app was left, and keeps what was said until then', async () => {
  let allow = () => undefined as void;
  const { start, stop, leave, open, left } = openRecorder(() => new Promise((resolve) => (allow = resolve)));
  const begin = () => {
    const started = start('echo', life().signal);
    allow();
    return started;
  };
  await begin();
  leave('echo');
  expect(open()).toBe(0);
  expect(await stop('echo', ({ name }) => Promise.resolve(name))).toBe('voice-7.m4a');
  expect(left()).toEqual([]);

  const started = start('echo', life().signal);
  leave('echo');
  allow();
  await expect(started).rejects.toThrow('bad_state');
  expect(open()).toBe(0);
});

it('says that the user has refused', async () => {
  const { start } = openRecorder(() => Promise.reject(codedError(MICROPHONE_REFUSED)));
  for (let times = 0; times < 2; times++) await expect(start('echo', life().signal)).rejects.toThrow('permission_denied');
});
