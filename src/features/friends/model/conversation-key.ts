// A conversation's key says whom one talks to. Nothing else does: any website can open a conversation under a false name.
import { isText } from '../../../../lib/json';

/** `owner` is the user's own id where the computer is the user's own. The `key` may name whoever talks with it besides. */
export type ConversationWith =
  | { readonly kind: 'person'; readonly person: string }
  | { readonly kind: 'device'; readonly owner: string; readonly device: string; readonly key: string };

export const personKey = (person: string): string => `person:${person}`;
export const deviceKey = (owner: string, device: string): string => `device:${owner}:${owner}:${device}`;

/** Null for what names nobody. */
export function readConversationKey(key: unknown): ConversationWith | null {
  if (!isText(key)) return null;
  const [, person] = /^person:([1-9]\d{0,18})$/.exec(key) ?? [];
  if (person !== undefined) return { kind: 'person', person };
  const [, owner, device] = /^device:([1-9]\d{0,18}):[1-9]\d{0,18}:([A-Za-z\d][\w-]{0,127})$/.exec(key) ?? [];
  return owner === undefined || device === undefined ? null : { kind: 'device', owner, device, key };
}
