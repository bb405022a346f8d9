// What the line tells of sessions while the computer is asked for them is newer than the answer.
import type { Core } from '../runtime/core';
import type { ListRead } from './model/list-plan';
import type { Conversation } from './model/state/conversation';

interface ToldMeanwhile extends NonNullable<ListRead['told']> {
  /** Those that have asked something, or whose request was settled. */
  readonly asked: ReadonlySet<string>;
}

const changed = <Value>(now: Readonly<Record<string, Value>>, before: Readonly<Record<string, Value>>) =>
  now === before ? [] : Object.keys({ ...before, ...now }).filter((id) => now[id] !== before[id]);

const factOf = (rows: readonly Conversation[], name: 'status' | 'title'): Readonly<Record<string, string | undefined>> =>
  Object.fromEntries(rows.map((row) => [row.id, row[name]]));

/** Answers what `ask` does, and what was told until then. */
export async function whileListening<Answer>(
  { subscribe }: Pick<Core, 'subscribe'>,
  ask: () => Promise<Answer>,
): Promise<readonly [Answer, ToldMeanwhile]> {
  const status = new Set<string>();
  const named = new Set<string>();
  const listed = new Set<string>();
  const asked = new Set<string>();
  const stop = subscribe((now, before) => {
    const { conversations: rows } = now;
    const { conversations: known } = before;
    // Where there were none the phone shows those that it has kept: nobody has told them.
    if (rows !== known && known.length > 0) {
      for (const id of changed(factOf(rows, 'status'), factOf(known, 'status'))) status.add(id);
      const [titles, old] = [factOf(rows, 'title'), factOf(known, 'title')];
      for (const id of changed(titles, old)) (titles[id] === undefined || old[id] === undefined ? listed : named).add(id);
    }
    for (const requests of ['pendingPermissionsByConversation', 'pendingQuestionsByConversation'] as const)
      for (const id of changed<unknown>(now[requests], before[requests])) asked.add(id);
  });
  try {
    return [await ask(), { status, named, listed, asked }];
  } finally {
    stop();
  }
}
