// A friend was removed or blocked, and no answer came: whether it was done all the same.
import { fieldsOf, listOf } from '../../../lib/json';
import type { Command } from './read-computers';

const MOST = 100;

/** Whoever is missing among the friends may have left by themselves: only the list of blocked people tells who is blocked. */
export async function wasEnded(friendCommand: Command, how: 'remove' | 'block', person: string): Promise<boolean> {
  const { items, nextCursor } = fieldsOf(await friendCommand(how === 'block' ? 'blocked.list' : 'list', { limit: MOST }));
  const people = listOf(items).map(fieldsOf);
  if (how === 'block') return people.some(({ peerId }) => peerId === person);
  // Nobody is left out of a list that has only one page.
  return Array.isArray(items) && !nextCursor && people.every(({ userId }) => userId !== person);
}
