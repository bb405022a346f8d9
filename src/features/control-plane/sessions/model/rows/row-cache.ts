// Rows are made anew whenever a session changes, but what did not change must stay the very same object: the screen draws a row
// again only when it gets another one.
import { keepSame } from '../../../../../../lib/keep-same';
import { sameFact } from '../../../../../../lib/same-fact';
import type { SessionProjection } from '../projection/session-projection';
import type { ChatRow } from './chat-row';
import type { MessageRows } from './message-rows';

/** What the last projection of a session's rows saw and made. Its owner hands it back with the next one. */
export interface RowCache {
  readonly projection?: SessionProjection;
  readonly rows: readonly ChatRow[];
  /** By the ids of the messages. */
  readonly messages: ReadonlyMap<string, MessageRows>;
  /** Some rows do not have the ids that they were made with. */
  readonly hasTwins?: boolean;
}

export const EMPTY_ROW_CACHE: RowCache = { rows: [], messages: new Map() };

/** What tells whether a row has changed: all that it says, but of pictures only what one sees. */
function rowSignature(row: ChatRow): readonly unknown[] {
  if (row.kind === 'assistant') return [row.streaming, row.text, row.messageId, row.imageScope?.key, row.imageGeneration, row.turnTiming];
  if (row.kind === 'image') return [row.uri, row.name, row.image?.sha256];
  if (row.kind === 'image-group')
    return [row.images.map(({ sha256, path, sourcePath, name }) => [sha256, path, sourcePath, name]), row.tools];
  return [row];
}

export function looksSame(a: ChatRow, b: ChatRow): boolean {
  return a === b || (a.kind === b.kind && sameFact(rowSignature(a), rowSignature(b)));
}

/** The rows with every unchanged one replaced by the object of the last time; the very same list when all are. */
export function stabilizeRows(rows: readonly ChatRow[], last: readonly ChatRow[]): readonly ChatRow[] {
  if (last.length === 0) return rows.length === 0 ? last : rows;
  let byId: ReadonlyMap<string, ChatRow> | undefined;
  const stable = rows.map((row, index) => {
    if (last[index] === row) return row;
    const held = last[index]?.id === row.id ? last[index] : (byId ??= new Map(last.map((other) => [other.id, other]))).get(row.id);
    return held !== undefined && looksSame(held, row) ? held : row;
  });
  return keepSame(last, stable);
}

/** The computer may name two things alike, but no two rows have one id. The very same list when nothing has to be renamed. */
export function withoutTwins(rows: readonly ChatRow[]): readonly ChatRow[] {
  const ids = new Set<string>();
  const counts = new Map<string, number>();
  const unique = rows.map((row) => {
    let { id } = row;
    while (ids.has(id)) {
      const count = (counts.get(row.id) ?? 1) + 1;
      counts.set(row.id, count);
      id = `${row.id}~${count}`;
    }
    ids.add(id);
    return id === row.id ? row : { ...row, id };
  });
  return keepSame(rows, unique);
}

/** The engine's message behind a held row: only such a row can be taken back. */
export function heldRowMessageId(id: string): string | null {
  if (id.startsWith('h_sending_') || id.startsWith('h_queue_fill_')) return null;
  if (id.startsWith('h_queue_')) return id.slice('h_queue_'.length);
  return id.startsWith('h_') ? id.slice('h_'.length) : null;
}
