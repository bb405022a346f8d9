// The model and the thinking level of a session that exists, as the user changes them on this phone.
//
//   shown at once ──▶ written ──▶ read back        refused: what the computer has is shown again, and the caller hears why
//        └── another one is chosen before its turn comes: never written
import { isAbort } from '../../../../lib/coded-error';
import { fieldsOf, type JsonRecord, nameOr, present } from '../../../../lib/json';
import { makeUuid } from '../../../../lib/random';
import { entryOf } from '../../../../lib/records';
import { sameFact } from '../../../../lib/same-fact';
import { createKeyedQueue } from '../../../../lib/serial-queue';
import { isOutcomeUnknown } from '../../../../lib/write-or-find';
import type { ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import type { ComputerCalls } from '../clients/computer';
import { failureCode } from '../clients/model/failure-code';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { parseSessionModelRef } from './model/state/listed-metadata';

interface SessionSettings {
  /** These end when the computer has said what holds now, and fail when it did not take the choice. */
  chooseSessionModel(id: string, model: ModelSelection): Promise<void>;
  chooseSessionThinking(id: string, level: string): Promise<void>;
  /** What the computer says of the model that the session runs with, unchecked. Whoever does not know that model yet learns it, too. */
  readSessionCapabilities(id: string, signal: AbortSignal): Promise<unknown>;
}

interface Settings {
  readonly model?: ModelSelection;
  readonly thinkingLevel?: string;
}

/** The computer took a part of it: the same operation once more does the rest. */
const PARTLY_DONE = 'configuration.partial_success';

export function createSessionSettings({ cacheOwner, deps, domains, read, reading, submit }: Core, ask: Ask<'computer'>): SessionSettings {
  const writes = createKeyedQueue<string>();
  /** The last operation of each session under way, and of each kind: only that one may show what it reads, or needs to be written. */
  const newest = new Map<string, string>();

  const settingsOf = async (id: string): Promise<Settings> => {
    const { model, thinkingLevel } = fieldsOf(await ask.computer.read((calls) => calls.getAgentSessionDetail(id)));
    return present({ model: parseSessionModelRef(model), thinkingLevel: nameOr(thinkingLevel, undefined) });
  };
  const note = (id: string, settings: Settings) => {
    const scope = domains.mobileSync.cursor()?.scope ?? '';
    return submit([domains.sessions.patchRuntime(id, settings, cacheOwner(), scope, reading().isCurrent)]);
  };
  const isUnknown = (id: string) => entryOf(read().sessionModelById, id) === undefined;

  const runSessionUiGesture = async (
    id: string,
    choice: Settings,
    write: (calls: ComputerCalls, operation: JsonRecord) => Promise<unknown>,
  ): Promise<void> => {
    const operation = { source: 'session-ui', operationId: makeUuid(deps.platform.random) };
    const { sessionModelById, sessionThinkingById } = read();
    const before = present({ model: entryOf(sessionModelById, id), thinkingLevel: entryOf(sessionThinkingById, id) });
    const ofKind = `${id} ${Object.keys(choice).join()}`;
    for (const name of [id, ofKind]) newest.set(name, operation.operationId);
    const isNewest = (name: string) => newest.get(name) === operation.operationId;

    const show = async (settings: Settings) => {
      if (isNewest(id)) await note(id, settings);
    };
    const send = (calls: ComputerCalls) =>
      write(calls, operation).catch((error: unknown) => {
        if (failureCode(error) !== PARTLY_DONE) throw error;
        return write(calls, operation);
      });
    const look = async () => {
      const settings = await settingsOf(id);
      return sameFact({ ...settings, ...choice }, settings) || undefined;
    };
    const apply = async () => {
      if (!isNewest(ofKind)) return;
      await ask.computer.write<unknown>(send, look);
      // It holds. What else the computer says of the session comes with its events, too.
      if (isNewest(id)) await show(await settingsOf(id).catch(() => choice));
    };
    try {
      await show(choice);
      await writes.run(id, apply);
    } catch (error) {
      // Whether the one after it holds is what counts.
      if (!isNewest(ofKind)) return;
      // Where nobody knows what holds, the session's events and the next list will tell.
      if (!isOutcomeUnknown(error)) await show(isAbort(error) ? before : await settingsOf(id).catch(() => before));
      throw error;
    } finally {
      for (const name of [id, ofKind]) if (isNewest(name)) newest.delete(name);
    }
  };

  return {
    chooseSessionModel: (id, model) =>
      runSessionUiGesture(id, { model }, (calls, operation) => calls.setSessionModel(id, model, operation)),
    chooseSessionThinking: (id, thinkingLevel) =>
      runSessionUiGesture(id, { thinkingLevel }, (calls, operation) => calls.setSessionThinkingLevel(id, thinkingLevel, operation)),
    async readSessionCapabilities(id, signal) {
      if (isUnknown(id)) {
        const settings = await settingsOf(id);
        // The user may have chosen one meanwhile.
        if (isUnknown(id)) await note(id, settings);
      }
      return ask.computer.read((calls) => calls.getSessionRuntimeCapabilities(id, signal));
    },
  };
}
