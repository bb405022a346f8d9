// An invitation: 32 random bytes as the link and the code carry them.
import { fieldsOf, isNumber, isText } from '../../lib/json';

const LINK = 'zezovur://invite/';
/** The last letter holds four bits only. */
const TOKEN = /^[\w-]{42}[AEIMQUYcgkosw048]$/;

export const inviteLink = (token: string): string => `${LINK}${token}`;

export interface Invitation {
  readonly id: string;
  readonly link: string;
  readonly expiresAt: number;
}

/** A new one, as the account service tells of it; null for what nobody could claim. */
export function readInvitation(reply: unknown): Invitation | null {
  const { id, token, expiresAt } = fieldsOf(reply);
  const valid = inviteToken(token);
  return isText(id) && valid !== undefined && isNumber(expiresAt) ? { id, link: inviteLink(valid), expiresAt } : null;
}

/** The token alone, of itself or of its link; undefined for anything else. */
export function inviteToken(value: unknown): string | undefined {
  if (!isText(value)) return undefined;
  const text = value.trim();
  const token = text.startsWith(LINK) ? text.slice(LINK.length) : text;
  return TOKEN.test(token) ? token : undefined;
}
