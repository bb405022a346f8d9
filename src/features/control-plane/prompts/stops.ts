// Stops what runs. Each stop names the one before it, so that the computer can tell a second press from a late first one.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, listOf } from '../../../../lib/json';
import { makeId } from '../../../../lib/random';
import { entryOf, withEntry } from '../../../../lib/records';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { isSessionAtWork } from '../sessions/model/state/conversation';
import type { Intents, OnFailure } from './intents';
import { promptTexts } from './texts';

export function createStops(core: Core, ask: Ask<'computer', 'conversations'>, { act, tellFailure, workspaceOf }: Intents) {
  const { clock, deps, domains, read, submit } = core;
  const { interaction } = domains;

  /** The computer knows the stop, or what was to be stopped has ended. */
  const findStop = async (sessionId: string, actionId: string, directory: string) => {
    const { stopEpisode: stop } = fieldsOf(await ask.computer.read((_, at) => at(directory).loadQueueSnapshot(sessionId)));
    return fieldsOf(stop)['lastActionId'] === actionId || !isSessionAtWork(read(), sessionId) ? { stop } : undefined;
  };

  return {
    async stopGeneration(sessionId: string, onFailure?: OnFailure): Promise<void> {
      await act(workspaceOf(sessionId), async ({ budget, scope, isCurrent, take }) => {
        const actionId = `${makeId(deps.platform.random, 'stop')}_${Math.round(clock.wall()).toString(36)}`;
        const { command, read: started } = interaction.startStop(sessionId, actionId, isCurrent);
        await submit([command]);
        const start = started();
        if (start === undefined) return;
        try {
          const { afterActionId, ownerEpoch } = start;
          const reply = await ask.computer.write<unknown>(
            (_, at) => at(scope.directory).abortPrompt(sessionId, actionId, afterActionId, ownerEpoch),
            () => findStop(sessionId, actionId, scope.directory),
            budget,
          );
          await submit([interaction.acceptedStop(sessionId, fieldsOf(take(reply))['stop'], false, isCurrent)]);
        } catch (error) {
          await tellFailure('interaction', promptTexts.stopFailed(error), isCurrent, onFailure);
        } finally {
          const isOver = interaction.update(
            ({ stopRequestsBySessionId: open }) => ({
              stopRequestsBySessionId: withEntry(open, sessionId, Math.max(0, (entryOf(open, sessionId) ?? 1) - 1)),
            }),
            isCurrent,
          );
          if ((await submit([isOver])).status === 'committed') ask.later.conversations.refreshConversation(sessionId);
        }
      });
    },

    /** Its failures are the caller's. */
    async stopSubagent(sessionId: string, subagentId: string): Promise<void> {
      await act(workspaceOf(sessionId), async ({ budget, scope, take }) => {
        const look = async () => {
          const page = fieldsOf(await ask.computer.read((_, at) => at(scope.directory).loadMessages(sessionId, { limit: 1 })));
          const found = listOf(page['subagents'])
            .map(fieldsOf)
            .find((one) => one['subagentId'] === subagentId);
          if (found === undefined) throw codedError('subagent_not_listed');
          return found['status'] === 'running' ? undefined : found;
        };
        take(await ask.computer.write<unknown>((_, at) => at(scope.directory).abortSubagent(sessionId, subagentId), look, budget));
      });
    },
  };
}
