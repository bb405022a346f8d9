// A friend was removed or blocked, and no answer came: whether it was done all the same.
import { codedError } from '../../../lib/coded-error';
import { fieldsOf, listOf } from '../../../lib/json';
import type { Command } from './read-computers';

const MOST = 100;

/** Whoever is missing among the friends may have left by themselves: only the list of blocked people tells who is blocked. */
export async function wasEnded(friendCommand: Command, how: 'remove' | 'block', person: string): Promise<boolean> {
  const { items, nextCursor } = fieldsOf(await friendCommand(how === 'block' ? 'blocked.list' : 'list', { limit: MOST }));
  const isListed = listOf(items).some((one) => fieldsOf(one)[how === 'block' ? 'peerId' : 'userId'] === person);
  // Who is missing from a first page may stand on the next.
  if (!isListed && (!Array.isArray(items) || nextCursor)) throw codedError('list_has_further_pages');
  return how === 'block' ? isListed : !isListed;
}
