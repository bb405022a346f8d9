import type { WorkHistory } from '../../../features/control-plane/prompts/model/work-history';
import type { ChatRow, UserRowPart } from '../../../features/control-plane/sessions/model/rows/chat-row';

type KeptSession = WorkHistory['sessions'][string];

/** A session of which the phone knows no more than how its last messages begin. One that was only work shows nothing. */
export const previewRows = ({ messages }: Pick<KeptSession, 'messages'>): readonly ChatRow[] =>
  messages.flatMap(({ id: messageId, role, preview, attachments = [] }): readonly ChatRow[] => {
    const id = `work-preview:${messageId}`;
    const hasWords = preview.trim() !== '';
    const isAnswer = hasWords && role === 'assistant';
    const files = attachments.map((file): UserRowPart => ({ type: 'file', file: { ...file, url: '' } }));
    const parts = hasWords && !isAnswer ? [{ type: 'text', text: preview } as const, ...files] : files;
    return [
      ...(isAnswer ? [{ kind: 'assistant', id, text: preview, streaming: false } as const] : []),
      // No row of an answer holds files of every kind.
      ...(parts.length > 0 ? [{ kind: 'user', id: isAnswer ? `${id}:files` : id, parts } as const] : []),
    ];
  });
