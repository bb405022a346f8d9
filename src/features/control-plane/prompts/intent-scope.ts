// Binds what the user asked for to whom they were at that moment: the account, the services and the computer.
//
// An intent that has outlived its owner is cancelled for good. Switching the workspace does not end it: it keeps its own.
import { abortError, codedError } from '../../../../lib/coded-error';
import type { RequestBudget } from '../../../../lib/request-budget';
import { createScope } from '../../../../lib/scope';
import { outboxScopeKey, outboxScopeOf } from '../core/owner-keys';
import type { OutboxScope } from '../core/owner-keys';
import { identityOf } from '../core/snapshot-owner';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';

type Owner = Pick<RuntimeData, 'accessToken' | 'accountUser' | 'runtimeConfig'>;

interface IntentScopeDeps extends Pick<Core, 'normalizeConfig' | 'signal'> {
  readonly authentication: Pick<Core['authentication'], 'read'>;
  read(): Owner;
  subscribe(listener: (state: Owner, previous: Owner) => void): () => void;
}

export interface IntentCapture {
  /** A new record once the workspace is known. */
  readonly scope: OutboxScope;
  /** Its signal goes with every request of the intent. */
  readonly controller: AbortController;
  readonly budget: RequestBudget;
  isCurrent(): boolean;
  /** Throws when the intent is stale, cancelled or out of time. */
  assertCurrent(): void;
  /** `take(await …)`: hands the value on, unless the intent is stale or cancelled. */
  take<T>(value: T): T;
  /** Names the workspace, unless it has one. */
  resolveDirectory(directory: string): void;
  /** Ends the watching; the budget stays with its owner. */
  dispose(): void;
}

export function createIntentScope({ read, normalizeConfig, authentication, subscribe, signal: lifecycle }: IntentScopeDeps) {
  const currentScope = (directory: string): OutboxScope => {
    const { accessToken, accountUser, runtimeConfig } = read();
    const config = accessToken === null ? normalizeConfig(runtimeConfig) : runtimeConfig;
    return outboxScopeOf(identityOf({ accountUser, runtimeConfig: config }), directory);
  };

  return {
    currentScope,
    /** Names the current owner: work that is shared is shared within it. */
    ownerFor: (directory: string) => JSON.stringify([authentication.read(), outboxScopeKey(currentScope(directory))]),

    /** With `expected` the intent takes up stored work, which must belong to the current owner. */
    captureIntent(directory: string, budget: RequestBudget, expected?: OutboxScope, signal?: AbortSignal): IntentCapture {
      const startedAt = authentication.read();
      let scope = currentScope(directory);
      if (expected !== undefined && outboxScopeKey(expected) !== outboxScopeKey(scope)) throw codedError('outbox_scope_mismatch');

      const controller = new AbortController();
      const cancel = () => {
        controller.abort(abortError('intent_scope_cancelled'));
      };
      const isCurrent = () =>
        authentication.read() === startedAt && outboxScopeKey(currentScope(scope.directory)) === outboxScopeKey(scope);
      const assertOwner = () => {
        if (isCurrent() && !controller.signal.aborted) return;
        cancel();
        throw abortError('intent_scope_cancelled');
      };

      const watching = createScope();
      watching.own(
        subscribe((state, before) => {
          const isSame =
            state.accountUser === before.accountUser &&
            state.runtimeConfig === before.runtimeConfig &&
            state.accessToken === before.accessToken &&
            authentication.read() === startedAt;
          if (!isSame && !isCurrent()) cancel();
        }),
      );
      for (const owner of [signal, lifecycle]) {
        owner?.addEventListener('abort', cancel, { once: true });
        watching.own(() => owner?.removeEventListener('abort', cancel));
        if (owner?.aborted === true) cancel();
      }

      return {
        get scope() {
          return scope;
        },
        controller,
        budget,
        isCurrent,
        assertCurrent() {
          assertOwner();
          budget.remaining();
        },
        take(value) {
          assertOwner();
          return value;
        },
        resolveDirectory(found) {
          assertOwner();
          if (scope.directory === '' && found !== '') scope = { ...scope, directory: found };
        },
        dispose: watching.close,
      };
    },
  };
}
