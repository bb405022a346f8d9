// The microphone for mini apps: one of them at a time, and only as long as it lives. What was recorded stays until the computer has it.
import { codedError } from '../../../../lib/coded-error';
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
  /** Goes on until it is stopped, or the app's life ends. */
  start(appId: string, life: AbortSignal): Promise<void>;
  /** Ends the app's recording and has it sent. When that fails, the next stop tries again. */
  stop<Sent>(appId: string, send: (recorded: Recorded) => Promise<Sent>): Promise<Sent>;
}

interface Run {
  readonly appId: string;
  readonly name: string;
  /** Still being asked for, under way, or ended. */
  recording?: Recording;
  uri?: string | undefined;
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
    const { recording, uri } = ended;
    if (uri !== undefined && files.info(uri) !== null) files.delete(uri);
    else if (uri === undefined) await recording?.discard();
  };

  return {
    async start(appId, life) {
      if ([...runs.values()].some(({ uri }) => uri === undefined)) throw new Refusal('bad_state');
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
        throw codedError('app_not_installed');
      }
    },
    async stop(appId, send) {
      const own = runs.get(appId);
      if (own === undefined || (own.recording === undefined && own.uri === undefined)) throw new Refusal('bad_state');
      try {
        own.uri ??= await own.recording?.stop();
      } catch {
        forget(own);
      }
      if (own.uri === undefined) throw new Refusal('bad_state');
      const sent = await send({ uri: own.uri, name: own.name, mime: voiceUploadMime });
      await drop(own);
      return sent;
    },
  };
}
