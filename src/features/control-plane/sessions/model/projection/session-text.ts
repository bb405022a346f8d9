// Texts of a session in the lengths that the screen has room for. Lengths count UTF-16 units.
import type { Message } from './session-records';

const NOTICE_LENGTH = 2048;

/** At most `length` units, the last of them "…" when something was cut off. */
export function capText(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text;
}

export function capNoticeText(text: string): string {
  return capText(text, NOTICE_LENGTH);
}

export function truncateOneLine(text: string, length: number): string {
  return capText(text.replace(/\s+/g, ' ').trim(), length);
}

export function messageText(message: Message): string {
  let text = '';
  for (const part of message.parts) if (part.kind === 'text') text += part.text ?? '';
  return text;
}
