// The microphone for mini apps: one of them at a time, and only as long as it lives. What was recorded stays until the computer has it.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { MICROPHONE_REFUSED, RECORDING_TYPE, type Recording } from '../../../platform/recorder/port';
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
  let run: Run | undefined;

  const drop = async (ended: Run) => {
    if (run === ended) run = undefined;
    const { recording, uri } = ended;
    if (uri !== undefined && files.info(uri) !== null) files.delete(uri);
    else if (uri === undefined) await recording?.discard();
  };

  return {
    async start(appId, life) {
      // What was never sent gives way.
      if (run !== undefined && (run.appId !== appId || run.uri === undefined)) throw new Refusal('bad_state');
      if (run !== undefined) await drop(run);
      const own: Run = { appId, name: `voice-${clock.wall()}.m4a` };
      run = own;
      life.addEventListener('abort', () => void drop(own).catch(() => undefined), { once: true });
      try {
        own.recording = await recorder.start(life);
      } catch (error) {
        await drop(own);
        throw new Refusal(fieldsOf(error)['code'] === MICROPHONE_REFUSED ? 'permission_denied' : 'recorder_error');
      }
      if (run !== own) {
        await own.recording.discard();
        throw codedError('app_not_installed');
      }
    },
    async stop(appId, send) {
      const own = run;
      if (own?.appId !== appId || (own.recording === undefined && own.uri === undefined)) throw new Refusal('bad_state');
      try {
        own.uri ??= await own.recording?.stop();
      } catch {
        run = undefined;
      }
      if (own.uri === undefined) throw new Refusal('bad_state');
      const sent = await send({ uri: own.uri, name: own.name, mime: RECORDING_TYPE });
      await drop(own);
      return sent;
    },
  };
}
