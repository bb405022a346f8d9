// The apps that the owner likes: what the commands of all devices come to, however often each of them is sent.
import { fieldsOf, isName, isRecord, isWhole, listOf } from '../../lib/json';
import { json } from '../wire/reply';
import type { Handler } from '../wire/routes';

/** `userId` names the account that the computer is signed in to. */
export function favorites(userId: string): Readonly<Record<string, Handler>> {
  // A removed app stays here as false, so that an import of an old list does not bring it back.
  const entries = new Map([['tea-timer', true]]);
  const clients = new Map([['desk', 1]]);
  let order: readonly string[] = ['tea-timer'];
  let category = '全部';

  /** Answers false for what is no command. */
  const fold = (command: unknown): boolean => {
    const { clientId, sequence, operation } = fieldsOf(command);
    if (!isName(clientId) || !isWhole(sequence) || sequence < 1 || !isRecord(operation)) return false;
    if (sequence <= (clients.get(clientId) ?? 0)) return true;
    const { kind, id, favorite, ids, before, value } = operation;
    if (kind === 'set' && isName(id) && typeof favorite === 'boolean') entries.set(id, favorite);
    else if (kind === 'import' && Array.isArray(ids) && ids.every(isName)) {
      for (const old of ids) if (!entries.has(old)) entries.set(old, true);
    } else if (kind === 'category' && isName(value)) category = value;
    else if (kind !== 'move' || !isName(id) || (before !== null && !isName(before))) return false;
    clients.set(clientId, sequence);

    order = [...new Set([...order, ...entries.keys()])].filter((known) => entries.get(known));
    if (kind === 'move' && isName(id) && id !== before && order.includes(id)) {
      const others = order.filter((known) => known !== id);
      const at = isName(before) && others.includes(before) ? others.indexOf(before) : others.length;
      order = others.toSpliced(at, 0, id);
    }
    return true;
  };
  const answer = () =>
    json({ ok: true, userId, state: { entries: Object.fromEntries(entries), order, category, clients: Object.fromEntries(clients) } });

  return {
    'GET /agent/ext/market/favorites': answer,
    'POST /agent/ext/market/favorites': ({ input, text }) => {
      if (text('expectedUserId') !== userId) return json({ ok: false, error: '电脑登录的是另一个账号' });
      return listOf(input['commands']).every(fold) ? answer() : json({ ok: false, error: '不支持的收藏操作' });
    },
  };
}
