// What the phone keeps of an account's favourites: the computer's last word, and its own changes that the computer has not confirmed.
import { fieldsOf, isRecord, isText, listOf } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import { validAppId } from '../../../../shared/app-links/app-id';
import {
  applyFavoriteCommand,
  emptyFavorites,
  type FavoriteCommand,
  type FavoritesState,
  parseFavoriteCommand,
} from '../../../../shared/favorites/fold';

export interface FavoritesCache {
  /** This phone, among those who change the account's favourites. */
  readonly clientId: string;
  /** The last number that it has given to a change. */
  readonly sequence: number;
  /** With all that is pending in it. */
  readonly state: FavoritesState;
  readonly pending: readonly FavoriteCommand[];
  /** The list from before there were commands is in it. */
  readonly imported: boolean;
}

const MOST_IMPORTED = 1000;
const MOST_SENT = 100;

const isCount = (value: unknown, least: number): value is number => Number.isSafeInteger(value) && Number(value) >= least;

/** Null for what is none. Entries that no command could have made are left out. */
export function readFavoritesState(value: unknown): FavoritesState | null {
  const { entries, order, category, clients } = fieldsOf(value);
  if (!isRecord(entries) || !isRecord(clients) || !Array.isArray(order)) return null;
  const sound = <Value>(record: Readonly<Record<string, unknown>>, fits: (value: unknown) => value is Value) =>
    Object.fromEntries(Object.entries(record).filter((entry): entry is [string, Value] => validAppId(entry[0]) && fits(entry[1])));
  return {
    entries: sound(entries, (one): one is boolean => typeof one === 'boolean'),
    order: listOf(order).filter((id): id is string => validAppId(id)),
    category: isText(category) ? category : emptyFavorites().category,
    clients: sound(clients, (one): one is number => isCount(one, 1)),
  };
}

export const freshFavorites = (clientId: string): FavoritesCache => ({
  clientId,
  sequence: 0,
  state: emptyFavorites(),
  pending: [],
  imported: false,
});

/** Null for what was not kept by this phone, or is damaged. */
export function parseFavoritesCache(value: unknown): FavoritesCache | null {
  const { clientId, sequence, pending, imported, ...rest } = fieldsOf(value);
  const state = readFavoritesState(rest['state']);
  if (state === null || !validAppId(clientId) || !isCount(sequence, 0) || typeof imported !== 'boolean' || !Array.isArray(pending))
    return null;
  try {
    const commands = listOf(pending).map(parseFavoriteCommand);
    const areOwn = commands.every((command) => command.clientId === clientId && command.sequence <= sequence);
    return areOwn ? { clientId, sequence, state, pending: commands, imported } : null;
  } catch {
    return null;
  }
}

/** The number of this phone's last change, as far as anybody knows. */
const lastSequence = ({ clientId, sequence }: Pick<FavoritesCache, 'clientId' | 'sequence'>, state: FavoritesState) =>
  Math.max(sequence, entryOf(state.clients, clientId) ?? 0);

export function withOperation(cache: FavoritesCache, operation: FavoriteCommand['operation']): FavoritesCache {
  const { clientId, state, pending, imported } = cache;
  const sequence = lastSequence(cache, state) + 1;
  const command = { clientId, sequence, operation };
  return {
    clientId,
    sequence,
    state: applyFavoriteCommand(state, command),
    pending: [...pending, command],
    imported: imported || operation.kind === 'import',
  };
}

/** Takes over the list of before; what can be no app is left behind. */
export function withImport(cache: FavoritesCache, old: readonly string[]): FavoritesCache {
  const ids = [...new Set(old.filter(validAppId))];
  let next = withOperation(cache, { kind: 'import', ids: ids.slice(0, MOST_IMPORTED) });
  for (let from = MOST_IMPORTED; from < ids.length; from += MOST_IMPORTED)
    next = withOperation(next, { kind: 'import', ids: ids.slice(from, from + MOST_IMPORTED) });
  return next;
}

/** What goes out next; nothing asks for the computer's state. */
export const nextCommands = ({ pending }: FavoritesCache): readonly FavoriteCommand[] => pending.slice(0, MOST_SENT);

/** The computer has taken `sent`: what came after them is folded on top of its state again. */
export function afterReply(cache: FavoritesCache, sent: readonly FavoriteCommand[], state: FavoritesState): FavoritesCache {
  const taken = new Set(sent.map(({ sequence }) => sequence));
  const pending = cache.pending.filter(({ sequence }) => !taken.has(sequence));
  return { ...cache, sequence: lastSequence(cache, state), pending, state: pending.reduce(applyFavoriteCommand, state) };
}
