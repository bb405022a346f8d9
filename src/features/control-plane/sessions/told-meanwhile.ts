// What the line tells of sessions while the computer is asked for them is newer than the answer.
import type { Core } from '../runtime/core';
import type { ListRead } from './model/list-plan';
import { isSavedList } from './model/saved-list';
import type { Conversation } from './model/state/conversation';

interface ToldMeanwhile extends NonNullable<ListRead['told']> {
  /** Those that have asked something, or whose request was settled. */
  readonly asked: ReadonlySet<string>;
}

const changed = <Value>(now: Readonly<Record<string, Value>>, before: Readonly<Record<string, Value>>) =>
  now === before ? [] : Object.keys({ ...before, ...now }).filter((id) => now[id] !== before[id]);

/** Answers what `ask` does, and what was told until then. */
export async function whileListening<Answer>(
  { subscribe }: Pick<Core, 'subscribe'>,
  ask: () => Promise<Answer>,
): Promise<readonly [Answer, ToldMeanwhile]> {
  const status = new Set<string>();
  const named = new Set<string>();
  const listed = new Set<string>();
  const asked = new Set<string>();
  const hearRows = (rows: readonly Conversation[], before: readonly Conversation[]) => {
    const gone = new Map(before.map((row) => [row.id, row]));
    for (const row of rows) {
      const known = gone.get(row.id);
      gone.delete(row.id);
      if (row.status !== known?.status) status.add(row.id);
      if (known === undefined) listed.add(row.id);
      else if (row.title !== known.title) named.add(row.id);
    }
    for (const id of gone.keys()) listed.add(id);
  };
  const stop = subscribe((now, before) => {
    if (now.conversations !== before.conversations && !isSavedList(now.conversations)) hearRows(now.conversations, before.conversations);
    for (const requests of ['pendingPermissionsByConversation', 'pendingQuestionsByConversation'] as const)
      for (const id of changed<unknown>(now[requests], before[requests])) asked.add(id);
  });
  try {
    return [await ask(), { status, named, listed, asked }];
  } finally {
    stop();
  }
}
