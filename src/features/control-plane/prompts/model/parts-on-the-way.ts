import type { UserRowPart } from '../../sessions/model/rows/chat-row';
import type { ComposerAttachment } from './prompt-attachment';

/** What a message shows of itself before the computer does: its words, and each of its files where it will stand. */
export const partsOnTheWay = (text: string, files: readonly Pick<ComposerAttachment, 'name' | 'kind'>[]): readonly UserRowPart[] => [
  ...(text.trim() === '' ? [] : [{ type: 'text', text } as const]),
  ...files.map(({ name, kind }) => ({ type: 'sent', name, isPicture: kind === 'image' }) as const),
];
