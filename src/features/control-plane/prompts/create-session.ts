// Makes new sessions on the computer. One can be made ahead, while the user still writes: it is not seen before its first message asks for
// it under the same id.
import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf, type Optional } from '../../../../lib/json';
import { makeId } from '../../../../lib/random';
import { requireCommitted } from '../../../../lib/transition';
import type { ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { listedRow, normalizeSessionList } from '../sessions/model/list-plan';
import { sortConversations } from '../sessions/model/state/conversation';
import type { IntentCapture } from './intent-scope';
import type { Intents } from './intents';
import { createRequireNetwork } from './require-network';
import { promptTexts } from './texts';

/** What a session begins to work with. */
interface SessionSettings {
  readonly model: ModelSelection | null;
  readonly thinkingLevel: string | null;
}

type Creation = SessionSettings & Optional<{ clientRequestId: string; prepared: true; onIssue: () => void }>;

interface Preparation {
  readonly key: string;
  readonly clientRequestId: string;
  /** Settles when the computer has answered, whatever it has said. */
  readonly over: Promise<string | null>;
  readonly cancel: () => void;
}

export function createSessionCreation(
  core: Core,
  ask: Ask<'computer' | 'reach'>,
  { act, currentScope, settleIntentDirectory, ownerFor }: Intents,
) {
  const { computerNow, deps, domains, read, submit } = core;
  const { conversations, sessions } = domains;
  const requireNetwork = createRequireNetwork(core, ask);
  /** For the latest workspace, model and thinking level only. */
  let ahead: Preparation | undefined;

  const publishCreatedSession = async (reply: unknown, { scope, isCurrent }: IntentCapture): Promise<string> => {
    const [session] = normalizeSessionList({ sessions: [fieldsOf(reply)] });
    if (session === undefined || session.id === '') throw tellUser(promptTexts.creationFailed);
    const config = { ...read().runtimeConfig, workspacePath: scope.directory };
    const row = { ...listedRow(session, undefined, { statuses: {}, config, at: computerNow() }), preview: promptTexts.newSession };
    const list = conversations.update(
      (own, { pinnedSessionIds }) => ({
        conversations: sortConversations([row, ...own.conversations.filter(({ id }) => id !== session.id)], pinnedSessionIds),
      }),
      isCurrent,
    );
    requireCommitted(await submit([list, sessions.installMetadata([session], undefined, isCurrent)]), 'intent_scope_cancelled');
    return session.id;
  };

  /** One request; the same id again answers the same session. */
  const create = async (intent: IntentCapture, { clientRequestId, prepared, onIssue, model, thinkingLevel }: Creation): Promise<string> => {
    await settleIntentDirectory(intent);
    await requireNetwork(intent);
    const { budget, controller, scope } = intent;
    const settings = { clientRequestId, prepared, model: model ?? undefined, thinkingLevel, signal: controller.signal };
    const reply = await ask.computer.send((_, at) => {
      onIssue?.();
      return at(scope.directory).createSession('', settings);
    }, budget);
    return prepared === true ? String(fieldsOf(intent.take(reply))['id']) : publishCreatedSession(intent.take(reply), intent);
  };

  const keyOf = (directory: string, { model, thinkingLevel }: SessionSettings) =>
    model?.providerId.trim() && model.modelId.trim()
      ? JSON.stringify([ownerFor(directory), model.providerId, model.modelId, thinkingLevel])
      : undefined;

  return {
    create,

    /** Makes a session that a first message in this workspace will find. Nobody hears when it fails. */
    prepareConversation(directory: string, settings: SessionSettings): Promise<string | null> | undefined {
      const key = keyOf(directory, settings);
      if (key === undefined) return undefined;
      if (ahead?.key === key) return ahead.over;
      ahead?.cancel();
      const controller = new AbortController();
      const clientRequestId = makeId(deps.platform.random, 'cr2');
      const work = (intent: IntentCapture) => create(intent, { ...settings, clientRequestId, prepared: true });
      const over = act(directory, work, { owner: currentScope(directory), signal: controller.signal }).catch(() => {
        if (ahead === preparation) ahead = undefined;
        return null;
      });
      const preparation: Preparation = { key, clientRequestId, over, cancel: () => controller.abort() };
      ahead = preparation;
      return over;
    },

    /** The session that was made ahead for just this, now the caller's. Any other is given up. */
    adopt(directory: string, settings: SessionSettings): Preparation | undefined {
      const found = ahead;
      ahead = undefined;
      if (found?.key === keyOf(directory, settings)) return found;
      found?.cancel();
      return undefined;
    },
  };
}
export type SessionCreation = ReturnType<typeof createSessionCreation>;
