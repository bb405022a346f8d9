// The model and the thinking level of a session that exists, as the user changes them on this phone.
//
//   shown at once ──▶ written ──▶ read back        refused: what the computer has is shown again, and the caller hears why
import { isAbort } from '../../../../lib/coded-error';
import { fieldsOf, type JsonRecord, nameOr, present } from '../../../../lib/json';
import { makeUuid } from '../../../../lib/random';
import { entryOf } from '../../../../lib/records';
import { DEFAULT_REQUEST_TIMEOUT_MS, type RequestBudget } from '../../../../lib/request-budget';
import { sameFact } from '../../../../lib/same-fact';
import { createKeyedQueue } from '../../../../lib/serial-queue';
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

export function createSessionSettings({ read, deps }: Core, ask: Ask<'link' | 'computer' | 'conversations'>): SessionSettings {
  const writes = createKeyedQueue<string>();
  /** The last operation of each session under way: only that one may show what it reads. */
  const newest = new Map<string, string>();

  const settingsOf = async (id: string, budget?: RequestBudget): Promise<Settings> => {
    const { model, thinkingLevel } = fieldsOf(await ask.computer.read((calls) => calls.getAgentSessionDetail(id), budget));
    return present({ model: parseSessionModelRef(model), thinkingLevel: nameOr(thinkingLevel, undefined) });
  };
  const isUnknown = (id: string) => entryOf(read().sessionModelById, id) === undefined;

  const runSessionUiGesture = async (
    id: string,
    choice: Settings,
    write: (calls: ComputerCalls, operation: JsonRecord) => Promise<unknown>,
  ): Promise<void> => {
    // From the tap on, also while an earlier choice is still being written.
    const budget = ask.link.budget(DEFAULT_REQUEST_TIMEOUT_MS);
    const operation = { source: 'session-ui', operationId: makeUuid(deps.platform.random) };
    const { sessionModelById, sessionThinkingById } = read();
    const before = present({ model: entryOf(sessionModelById, id), thinkingLevel: entryOf(sessionThinkingById, id) });
    newest.set(id, operation.operationId);

    const show = async (settings: Settings) => {
      if (newest.get(id) === operation.operationId) await ask.conversations.noteSessionRuntime(id, settings);
    };
    const send = () => ask.computer.write((calls) => write(calls, operation), budget);
    const readBack = async () => {
      await show(await settingsOf(id, budget));
    };
    const apply = async () => {
      await send().catch((error: unknown) => {
        if (failureCode(error) !== PARTLY_DONE) throw error;
        return send();
      });
      await readBack();
    };
    try {
      await show(choice);
      await budget.run(() => writes.run(id, apply));
    } catch (error) {
      const settings = isAbort(error) ? undefined : await settingsOf(id).catch(() => undefined);
      if (settings !== undefined) await show(settings);
      // Once the time is up nobody knows what holds: the session's events and the next list will tell.
      else if (budget.error === undefined) await show(before);
      // Only the answer was late or lost.
      if (settings === undefined || !sameFact({ ...settings, ...choice }, settings)) throw error;
    } finally {
      budget.dispose();
      if (newest.get(id) === operation.operationId) newest.delete(id);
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
        if (isUnknown(id)) await ask.conversations.noteSessionRuntime(id, settings);
      }
      return ask.computer.read((calls) => calls.getSessionRuntimeCapabilities(id, signal));
    },
  };
}
