// Asks after every prompt whose fate is unknown: once for each stretch of good connection, as soon as it begins.
import { isHealthy } from '../connection/model/how-connected';
import { outboxScopeKey } from '../core/owner-keys';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Intents } from './intents';
import { PENDING_ID } from './model/pending-first-message';
import type { QueryDelivery } from './query-delivery';

/** What changes with a prompt. The rows do so with every beat of an answer too. */
const PROMPTS = ['pendingFirstMessage', 'activeSessionExtras', 'activeSessionId'] as const satisfies readonly (keyof RuntimeData)[];

/** What a stretch of good connection hangs on. */
const CONNECTION = [
  'connectionState',
  'realtimeHealth',
  'realtimeSyncStatus',
  'networkType',
  'currentWorkspacePath',
  'runtimeConfig',
  'accountUser',
] as const satisfies readonly (keyof RuntimeData)[];

/** How the id of a bubble's row begins. */
const BUBBLE = /^opt_/;

export function watchUnconfirmed(
  { onStart, read, subscribe }: Core,
  { ownerFor, currentScope }: Intents,
  { requestKey, queryUnknownPrompt, followWaiting }: QueryDelivery,
): void {
  const asked = new Set<string>();
  let stretch: string | null = null;

  const unconfirmed = (): readonly (readonly [sessionId: string, clientRequestId: string])[] => {
    const { pendingFirstMessage: first, activeSessionId, activeSessionRows } = read();
    // Also one that was written for another workspace of this computer.
    const isHere = first?.status === 'unconfirmed' && outboxScopeKey(first.scope) === outboxScopeKey(currentScope(first.scope.directory));
    const bubbles = activeSessionRows.filter((row) => row.kind === 'user' && row.unconfirmed === true);
    return [
      ...(isHere ? [[PENDING_ID, first.clientRequestId] as const] : []),
      ...bubbles.map(({ id }) => [activeSessionId ?? '', id.replace(BUBBLE, '')] as const),
    ];
  };

  const workspaceOf = ({ currentWorkspacePath, runtimeConfig }: RuntimeData) => currentWorkspacePath || runtimeConfig.workspacePath;

  const lookAtConnection = () => {
    const state = read();
    const now = isHealthy(state) && state.networkType !== 'none' ? ownerFor(workspaceOf(state)) : null;
    if (now !== stretch) asked.clear();
    if (now !== stretch && now !== null) void followWaiting();
    stretch = now;
  };

  const look = () => {
    if (stretch === null) return;
    for (const [sessionId, id] of unconfirmed()) {
      const key = requestKey(sessionId, id);
      if (asked.has(key)) continue;
      asked.add(key);
      void queryUnknownPrompt(sessionId, id);
    }
  };

  onStart('unconfirmed-prompts', () => {
    lookAtConnection();
    look();
    return subscribe((state, before) => {
      const isOther = (field: keyof RuntimeData) => state[field] !== before[field];
      const isConnectionOther = CONNECTION.some(isOther);
      if (isConnectionOther) lookAtConnection();
      if (isConnectionOther || PROMPTS.some(isOther)) look();
    });
  });
}
