/** A member's name as it is written into a text: a mention ends at the first blank. */
export const mentionToken = (name: string): string => `@${name.replace(/\s+/g, '')}`;

export function withMention(draft: string, token: string): string {
  if (draft.includes(token)) return draft;
  return draft === '' ? `${token} ` : `${draft} ${token} `;
}
