// The microphone for mini apps: one of them at a time, and only while its user has it before them. What was recorded stays until the
// computer has it.
import { fieldsOf } from '../../../../lib/json';
import { MICROPHONE_REFUSED, voiceUploadMime, type Recording } from '../../../platform/recorder/port';
import type { Core } from '../../control-plane/runtime/core';
import { Refusal } from './refusal';

interface Recorded {
  readonly uri: string;
  readonly name: string;
  readonly mime: string;
}

export interface AppRecorder {
  /** Goes on until it is stopped, or its user leaves the app. With the app's life it is gone. */
  start(appId: string, life: AbortSignal): Promise<void>;
  /** Nobody is listened to from behind. What was said until now waits for the next stop. */
  leave(appId: string): void;
  /** Ends the app's recording and has it sent. When that fails, the next stop tries again. */
  stop<Sent>(appId: string, send: (recorded: Recorded) => Promise<Sent>): Promise<Sent>;
}

interface Run {
  readonly appId: string;
  readonly name: string;
  /** Missing while it is still being asked for. */
  recording?: Recording;
  /** Once it ends: where it lies. */
  file?: Promise<string>;
}

export function createAppRecorder({ clock, deps }: Pick<Core, 'clock' | 'deps'>): AppRecorder {
  const { recorder, files } = deps.platform;
  /** By their apps. What one could not send keeps nobody else from the microphone. */
  const runs = new Map<string, Run>();

  const forget = (ended: Run) => {
    if (runs.get(ended.appId) === ended) runs.delete(ended.appId);
  };
  const drop = async (ended: Run) => {
    forget(ended);
    const { recording, file } = ended;
    if (file === undefined) await recording?.discard();
    else {
      const uri = await file;
      if (files.info(uri) !== null) files.delete(uri);
    }
  };
  const end = async (own: Run, recording: Recording): Promise<string> => {
    try {
      return await (own.file ??= recording.stop());
    } catch {
      forget(own);
      throw new Refusal('bad_state');
    }
  };

  return {
    async start(appId, life) {
      if ([...runs.values()].some(({ file }) => file === undefined)) throw new Refusal('bad_state');
      const unsent = runs.get(appId);
      const own: Run = { appId, name: `voice-${clock.wall()}.m4a` };
      runs.set(appId, own);
      life.addEventListener('abort', () => void drop(own).catch(() => undefined), { once: true });
      try {
        // What was never sent gives way.
        if (unsent !== undefined) await drop(unsent);
        own.recording = await recorder.start(life);
      } catch (error) {
        await drop(own);
        throw new Refusal(fieldsOf(error)['code'] === MICROPHONE_REFUSED ? 'permission_denied' : 'recorder_error');
      }
      if (runs.get(appId) !== own) {
        await own.recording.discard();
        throw new Refusal('bad_state');
      }
    },
    leave(appId) {
      const own = runs.get(appId);
      if (own === undefined) return;
      // The user may still be asked whether it may listen.
      if (own.recording === undefined) forget(own);
      else end(own, own.recording).catch(() => undefined);
    },
    async stop(appId, send) {
      const own = runs.get(appId);
      if (own?.recording === undefined) throw new Refusal('bad_state');
      const uri = await end(own, own.recording);
      const sent = await send({ uri, name: own.name, mime: voiceUploadMime });
      await drop(own);
      return sent;
    },
  };
}
