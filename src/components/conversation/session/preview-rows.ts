import type { WorkHistory } from '../../../features/control-plane/prompts/model/work-history';
import type { ChatRow, UserRowPart } from '../../../features/control-plane/sessions/model/rows/chat-row';

type KeptSession = WorkHistory['sessions'][string];

/** Many a message of the assistant holds nothing but work. */
const saysSomething = ({ preview, attachments = [] }: KeptSession['messages'][number]) => preview.trim() !== '' || attachments.length > 0;

/** A session of which the phone knows no more than how its last messages begin. */
export const previewRows = ({ messages }: Pick<KeptSession, 'messages'>): readonly ChatRow[] =>
  messages.filter(saysSomething).map(({ id: messageId, role, preview, attachments = [] }): ChatRow => {
    const id = `work-preview:${messageId}`;
    if (role === 'assistant' && attachments.length === 0) return { kind: 'assistant', id, text: preview, streaming: false };
    const files = attachments.map((file): UserRowPart => ({ type: 'file', file: { ...file, url: '' } }));
    return { kind: 'user', id, parts: preview === '' ? files : [{ type: 'text', text: preview }, ...files] };
  });
