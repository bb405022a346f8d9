// Texts of a session in the lengths that the screen has room for. Lengths count UTF-16 units.
import { capText } from '../../../../../../lib/cut-text';
import type { Message } from './session-records';

const NOTICE_LENGTH = 2048;

/** A text on one line. Of a long one, only as much is read from an end of it as shows more than `length` units. */
function oneLine(text: string, length: number, read: (units: number) => string): string {
  for (let units = 2 * length; units < text.length; units *= 4) {
    const line = read(units).replace(/\s+/g, ' ').trim();
    if (line.length > length) return line;
  }
  return text.replace(/\s+/g, ' ').trim();
}

export const endOfLine = (text: string, length: number) => oneLine(text, length, (units) => text.slice(-units));

export function capNoticeText(text: string): string {
  return capText(text, NOTICE_LENGTH);
}

export function truncateOneLine(text: string, length: number): string {
  return capText(
    oneLine(text, length, (units) => text.slice(0, units)),
    length,
  );
}

/** The JSON text of a value from outside; undefined when it is nested too deeply to have one. */
export function jsonText(value: unknown, indent?: number): string | undefined {
  try {
    return JSON.stringify(value, null, indent);
  } catch {
    return undefined;
  }
}

export function messageText(message: Message): string {
  let text = '';
  for (const part of message.parts) if (part.kind === 'text') text += part.text ?? '';
  return text;
}
