// What the user asks for is done for the account and computer of that moment, and within the time of one call.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, isText, type Optional } from '../../../../lib/json';
import { DEFAULT_REQUEST_TIMEOUT_MS, type RequestBudget } from '../../../../lib/request-budget';
import type { OutboxScope } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { directoryOf } from '../sessions/model/state/conversation';
import { createIntentScope, type IntentCapture } from './intent-scope';

/** Hears the text of a failure in place of the whole app. */
export type OnFailure = (text: string) => void;

type IntentOptions = Optional<{
  /** Whom the stored work belongs to that is taken up. */
  owner: OutboxScope;
  signal: AbortSignal;
  /** The work that this is a part of. */
  within: RequestBudget;
}>;

export type Intents = ReturnType<typeof createIntents>;

export function createIntents(core: Core, ask: Ask<'link' | 'computer'>) {
  const { domains, read, submit } = core;
  const { captureIntent, ...scope } = createIntentScope(core);
  return {
    ...scope,
    /** `onFailure` is whoever has asked for it. Without one the whole app is told. */
    async tellFailure(source: 'prompt' | 'interaction', text: string, isCurrent: () => boolean, onFailure?: OnFailure): Promise<void> {
      if (onFailure === undefined) await submit([domains.ui.notice(source, text, 'failure', isCurrent)]);
      else if (isCurrent()) onFailure(text);
    },

    /** The workspace that a session works in, or else the chosen one. */
    workspaceOf: (sessionId: string) => directoryOf(read(), sessionId) || read().runtimeConfig.workspacePath,

    /** Has the intent know its workspace before anything is saved or sent. */
    async settleIntentDirectory(intent: IntentCapture): Promise<void> {
      if (intent.scope.directory !== '') return;
      const { current } = fieldsOf(intent.take(await ask.computer.read((calls) => calls.getWorkspace(), intent.budget)));
      if (!isText(current) || current.trim() === '') throw codedError('workspace_current_unknown');
      intent.resolveDirectory(current);
    },

    /** Fails with "outbox_scope_mismatch" when the work belongs to somebody else. */
    async act<T>(
      directory: string,
      work: (intent: IntentCapture) => Promise<T>,
      { owner, signal, within }: IntentOptions = {},
    ): Promise<T> {
      const owners = signal === undefined ? [] : [signal];
      const budget = within?.child(owners) ?? ask.link.budget(DEFAULT_REQUEST_TIMEOUT_MS, owners);
      try {
        const intent = captureIntent(directory, budget, owner, signal);
        try {
          return await work(intent);
        } finally {
          intent.dispose();
        }
      } finally {
        budget.dispose();
      }
    },
  };
}
