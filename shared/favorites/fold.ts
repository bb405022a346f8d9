// The favourite apps of an account: what the commands of all its clients come to. Phone and computer fold with this same file, and
// a command that is folded twice counts once.
import { tellUser } from '../../lib/coded-error';
import { fieldsOf, isRecord, isText } from '../../lib/json';
import { entryOf, withEntry } from '../../lib/records';
import { validAppId } from '../app-links/app-id';

export interface FavoritesState {
  /** True for a favourite. A removed one stays as false, so that an import of an old list does not bring it back. */
  readonly entries: Readonly<Record<string, boolean>>;
  readonly order: readonly string[];
  readonly category: string;
  /** By client, the last of its commands that was folded. */
  readonly clients: Readonly<Record<string, number>>;
}

type FavoriteOperation =
  | { readonly kind: 'set'; readonly id: string; readonly favorite: boolean }
  | { readonly kind: 'import'; readonly ids: readonly string[] }
  | { readonly kind: 'move'; readonly id: string; readonly before: string | null }
  | { readonly kind: 'category'; readonly value: string };

export interface FavoriteCommand {
  readonly clientId: string;
  /** Each client counts its own from 1, and they are folded in this order. */
  readonly sequence: number;
  readonly operation: FavoriteOperation;
}

const MOST_ENTRIES = 10_000;
const MOST_CLIENTS = 1000;
const MOST_IMPORTED = 1000;

export const emptyFavorites = (): FavoritesState => ({ entries: {}, order: [], category: '全部', clients: {} });

/** The favourites as they are shown. */
export function favoriteIds({ entries, order }: Pick<FavoritesState, 'entries' | 'order'>): readonly string[] {
  const isFavorite = (id: string) => entryOf(entries, id) === true;
  return [...new Set([...order.filter(isFavorite), ...Object.keys(entries).filter((id) => isFavorite(id) && validAppId(id))])];
}

function isOperation({ kind, id, favorite, ids, before, value }: Readonly<Record<string, unknown>>): boolean {
  if (kind === 'set') return validAppId(id) && typeof favorite === 'boolean';
  if (kind === 'import') return Array.isArray(ids) && ids.length <= MOST_IMPORTED && ids.every(validAppId);
  if (kind === 'move') return validAppId(id) && (before === null || validAppId(before));
  return kind === 'category' && isText(value) && value.length >= 1 && value.length <= 64;
}

/** The same value, once it is known to be a command. */
export function parseFavoriteCommand(value: unknown): FavoriteCommand {
  if (!isRecord(value) && !Array.isArray(value)) throw tellUser('收藏操作格式错误');
  const { clientId, sequence, operation } = fieldsOf(value);
  if (!validAppId(clientId) || !Number.isSafeInteger(sequence) || Number(sequence) < 1) throw tellUser('收藏操作序号无效');
  if (typeof operation !== 'object' || operation === null) throw tellUser('缺少收藏操作');
  if (!isOperation(fieldsOf(operation))) throw tellUser('不支持的收藏操作');
  return value as unknown as FavoriteCommand;
}

/** Answers the very same state for a command that was folded before. */
export function applyFavoriteCommand(state: FavoritesState, value: unknown): FavoritesState {
  const { clientId, sequence, operation } = parseFavoriteCommand(value);
  if ((entryOf(state.clients, clientId) ?? 0) >= sequence) return state;
  const entries = entriesAfter(state.entries, operation);
  const clients = withEntry(state.clients, clientId, sequence);
  if (Object.keys(entries).length > MOST_ENTRIES || Object.keys(clients).length > MOST_CLIENTS) throw tellUser('收藏存储已达上限');
  const order = favoriteIds({ entries, order: favoriteIds(state) });
  return {
    entries,
    clients,
    order: operation.kind === 'move' ? moved(order, operation.id, operation.before) : order,
    category: operation.kind === 'category' ? operation.value : state.category,
  };
}

function entriesAfter(entries: FavoritesState['entries'], operation: FavoriteOperation): FavoritesState['entries'] {
  if (operation.kind === 'set') return withEntry(entries, operation.id, operation.favorite);
  if (operation.kind !== 'import') return entries;
  const added = operation.ids.filter((id) => entryOf(entries, id) === undefined);
  return added.length === 0 ? entries : { ...entries, ...Object.fromEntries(added.map((id) => [id, true])) };
}

function moved(order: readonly string[], id: string, before: string | null): readonly string[] {
  if (!order.includes(id) || id === before) return order;
  const others = order.filter((other) => other !== id);
  const found = before === null ? -1 : others.indexOf(before);
  const at = found < 0 ? others.length : found;
  return [...others.slice(0, at), id, ...others.slice(at)];
}
