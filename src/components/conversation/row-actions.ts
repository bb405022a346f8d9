// What can be done with a row that is held down, and which error may be tried again.
import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { heldRowMessageId } from '../../features/control-plane/sessions/model/rows/row-cache';

export interface RowAction {
  readonly key: 'copy' | 'select' | 'drain' | 'recall';
  readonly label: string;
  readonly destructive?: true;
}

const copy: RowAction = { key: 'copy', label: '复制' };
const select: RowAction = { key: 'select', label: '选择文字' };
const drain: RowAction = { key: 'drain', label: '恢复全部排队消息' };
const recall: RowAction = { key: 'recall', label: '撤销', destructive: true };

export function messageActionText(row: ChatRow): string {
  if (row.kind === 'user') return row.parts.flatMap((part) => (part.type === 'text' && part.text !== '' ? [part.text] : [])).join('\n');
  return row.kind === 'held' || row.kind === 'assistant' ? row.text : '';
}

export function messageRowActions(row: ChatRow): readonly RowAction[] {
  if (row.kind !== 'user' && row.kind !== 'assistant' && row.kind !== 'held') return [];
  const actions = messageActionText(row).trim() === '' ? [copy] : [copy, select];
  if (row.kind !== 'held') return actions;
  if (row.queue !== 'steer') actions.push(drain);
  if (heldRowMessageId(row.id) !== null) actions.push(recall);
  return actions;
}

/** Only the last error, and only while nothing but the failed message's own texts and the marks of work follow it. */
export function retryableErrorRowId(rows: readonly ChatRow[]): string | null {
  for (let at = rows.length - 1, followers: ChatRow[] = []; at >= 0; at--) {
    const row = rows[at];
    if (row?.kind === 'error') {
      const own = row.messageId === undefined ? null : `t_${row.messageId}_`;
      return followers.every(({ kind, id }) => kind === 'assistant' && own !== null && id.startsWith(own)) ? row.id : null;
    }
    if (row?.kind === 'user' || row?.kind === 'held') return null;
    if (row?.kind === 'assistant') followers.push(row);
  }
  return null;
}
