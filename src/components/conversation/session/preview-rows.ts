import type { WorkHistory } from '../../../features/control-plane/prompts/model/work-history';
import type { ChatRow, UserRowPart } from '../../../features/control-plane/sessions/model/rows/chat-row';

type KeptSession = WorkHistory['sessions'][string];

/** The rows of a session of which the phone only knows how its last messages begin. A message without words or files shows nothing. */
export const previewRows = ({ messages }: Pick<KeptSession, 'messages'>): readonly ChatRow[] =>
  messages.flatMap(({ id: messageId, role, preview, attachments = [] }): readonly ChatRow[] => {
    const id = `work-preview:${messageId}`;
    const files = attachments.map((file): UserRowPart => ({ type: 'file', file: { ...file, url: '' } }));
    const rowOf = (rowId: string, parts: readonly UserRowPart[]): readonly ChatRow[] =>
      parts.length === 0 ? [] : [{ kind: 'user', id: rowId, parts }];
    if (preview.trim() === '') return rowOf(id, files);
    if (role !== 'assistant') return rowOf(id, [{ type: 'text', text: preview }, ...files]);
    // No row of an answer holds files of every kind.
    return [{ kind: 'assistant', id, text: preview, streaming: false }, ...rowOf(`${id}:files`, files)];
  });
