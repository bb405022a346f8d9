// What an app asks of the computer, in its own name. Only commands that do no more than read may pass through the cloud.
import { fieldsOf, isNumber, type JsonRecord, parseJson } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { RequestBudget } from '../../../../lib/request-budget';
import { DirectOnlyUnavailableError, OrvoRequestError } from '../../control-plane/clients/model/request-errors';
import { resolveTransportCapabilities } from '../../control-plane/connection/model/transport-capabilities';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import type { CallingApp } from './calling-app';

const ROAD_MS = 5000;
/** For waiting and asking together; without a road there has to be time to say so. */
const DAEMON_MS = 5500;
/** A command may take half a minute. */
const COMMAND_MS = 35_000;

export interface AppComputer {
  /** Settles when calls can go past the cloud. After the app was away the time for it begins at the return. */
  road(): Promise<void>;
  command(command: string, flags: JsonRecord): Promise<unknown>;
  daemon(path: string, body: JsonRecord): Promise<unknown>;
  dataVersion(): Promise<number>;
}

export function createAppComputer(
  { calls, clock, read }: Core,
  ask: Ask<'computer' | 'appMail'>,
  { id, about, working }: CallingApp,
): AppComputer {
  const road = async () => {
    const isThere = resolveTransportCapabilities(read()).appRpcCapable || (await calls.transports.awaitDirectTransport(ROAD_MS));
    if (!isThere) throw new DirectOnlyUnavailableError('应用连接尚未就绪，请重试连接');
  };

  return {
    road,
    async command(command, flags) {
      const relayed = about()?.mobileRelayCommands ?? [];
      if (!relayed.includes(command)) await road();
      return ask.computer.send((computer) => computer.runExtCommand(id, command, flags, relayed), COMMAND_MS);
    },
    async daemon(path, body) {
      const budget = new RequestBudget(clock, DAEMON_MS, [working().signal]);
      try {
        await road();
        if (path === 'open') ask.appMail.noteOpening(id);
        return await ask.computer.send((computer) => computer.callDaemonProxy(path, body), budget);
      } catch (error) {
        if (!(error instanceof OrvoRequestError)) throw error;
        // What the computer says to it is the answer.
        return parseJson(error.body) ?? { ok: false, code: 'daemon_error', error: `HTTP ${error.status}` };
      } finally {
        budget.dispose();
      }
    },
    async dataVersion() {
      const { isCurrent } = working();
      const reply = await lastingRead(
        () => ask.computer.read((computer) => computer.extDataVersion(id)),
        () => !isCurrent(),
      );
      const { v } = fieldsOf(reply);
      return isNumber(v) ? v : 0;
    },
  };
}
