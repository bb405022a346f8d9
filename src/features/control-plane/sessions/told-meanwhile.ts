// What the line tells of sessions while the computer is asked for them is newer than the answer.
import type { Core } from '../runtime/core';
import type { Conversation } from './model/state/conversation';

interface ToldMeanwhile {
  /** Those whose status has changed. */
  readonly status: ReadonlySet<string>;
  /** Those that have asked something, or whose request was settled. */
  readonly asked: ReadonlySet<string>;
}

const changed = <Value>(now: Readonly<Record<string, Value>>, before: Readonly<Record<string, Value>>) =>
  now === before ? [] : Object.keys({ ...before, ...now }).filter((id) => now[id] !== before[id]);

const statusesOf = (rows: readonly Conversation[]) => Object.fromEntries(rows.map(({ id, status }) => [id, status]));

/** Answers what `ask` does, and what was told until then. */
export async function whileListening<Answer>(
  { subscribe }: Pick<Core, 'subscribe'>,
  ask: () => Promise<Answer>,
): Promise<readonly [Answer, ToldMeanwhile]> {
  const status = new Set<string>();
  const asked = new Set<string>();
  const stop = subscribe((now, before) => {
    if (now.conversations !== before.conversations)
      for (const id of changed(statusesOf(now.conversations), statusesOf(before.conversations))) status.add(id);
    for (const requests of ['pendingPermissionsByConversation', 'pendingQuestionsByConversation'] as const)
      for (const id of changed<unknown>(now[requests], before[requests])) asked.add(id);
  });
  try {
    return [await ask(), { status, asked }];
  } finally {
    stop();
  }
}
