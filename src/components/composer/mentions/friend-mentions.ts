// Friends in a text, and perhaps one of their computers and a workspace on it. In the text itself each is a link; the user sees "@" and a
// name.
import { codedError } from '../../../../lib/coded-error';
import { present } from '../../../../lib/json';
import type { Optional } from '../../../../lib/json';
import { unescapeLabel } from './app-mentions';
import type { Mention } from './app-mentions';
import { markdownSpans } from './markdown-spans';
import { detectInlineMention, isEscaped } from './typed-mention';
import type { TypedMention } from './typed-mention';

interface FriendAddress {
  readonly accountId: string;
  readonly deviceId?: string;
  readonly workspaceId?: string;
}

interface FriendTarget extends FriendAddress {
  /** What stands behind the "@". */
  readonly label: string;
}

interface FriendMention extends Mention {
  readonly target: FriendTarget;
}

const isAccount = (id: string) => /^[1-9]\d{0,18}$/.test(id);
const isPlace = (id: string) => /^[A-Za-z0-9][\w-]{0,127}$/.test(id);
/** Signs that cannot be seen could make one name look like another. */
const isLabel = (label: string) => label.trim() !== '' && label.length <= 512 && !/[\p{Cc}\p{Cf}]/u.test(label);

/** Names the friend, the computer or the workspace. A part that is given must be valid, also when it is empty. */
export function friendMentionKey({ accountId, deviceId, workspaceId }: Optional<FriendAddress>): string {
  const isValid =
    accountId !== undefined &&
    isAccount(accountId) &&
    (deviceId === undefined ? workspaceId === undefined : isPlace(deviceId)) &&
    (workspaceId === undefined || isPlace(workspaceId));
  if (!isValid) throw codedError('invalid_friend_target');
  return [accountId, deviceId, workspaceId].filter((part) => part !== undefined).join('/');
}

export function friendMentionMarkdown(target: FriendTarget): string {
  if (!isLabel(target.label)) throw codedError('invalid_friend_label');
  return `[@${target.label.replace(/[\\[\]]/g, '\\$&')}](orvo-friend://${friendMentionKey(target)})`;
}

const rules = { openCode: true, label: /@(?:\\[^\n\r\u2028\u2029]|[^[\]\\\n])+/y, target: /orvo-friend:\/\/[^\s)]+\)/y };

/** Links in code, pictures, escaped links and those that name nobody are text like any other. */
export function friendMentions(text: string): readonly FriendMention[] {
  if (!text.includes('](orvo-friend://')) return [];
  return markdownSpans(text, rules).flatMap(({ kind, start, end, label, target: href }) => {
    if (kind !== 'link' || text[start - 1] === '!' || isEscaped(text, start)) return [];
    const target = readTarget(href, unescapeLabel(label.slice(1)));
    return target === null ? [] : { id: `friend:${friendMentionKey(target)}`, name: `@${target.label}`, href, start, end, target };
  });
}

function readTarget(href: string, label: string): FriendTarget | null {
  const [accountId = '', deviceId, workspaceId, ...more] = href.slice('orvo-friend://'.length).split('/');
  const target = { accountId, ...present({ deviceId, workspaceId }), label };
  try {
    return more.length === 0 && isLabel(label) && friendMentionKey(target) !== '' ? target : null;
  } catch {
    return null;
  }
}

/** A mention being typed; with `parent` it is one of this friend's computers, or a workspace on one, after a ".". */
export function detectFriendMention(text: string, cursor: number): (TypedMention & { readonly parent?: FriendTarget }) | null {
  const before = friendMentions(text).findLast(({ end }) => end <= cursor);
  if (before !== undefined && before.target.workspaceId === undefined) {
    const [, query] = /^\.([^\s#.@]*)$/.exec(text.slice(before.end, cursor)) ?? [];
    if (query !== undefined) return { start: before.start, query, parent: before.target };
  }
  return detectInlineMention(text, cursor, '@');
}

/** Which of the chosen friends the text mentions: each once, in the text's order, and with the name that it gives them. */
export function chosenFriendRecipients(text: string, chosen: readonly FriendAddress[]): readonly FriendTarget[] {
  const left = new Set(chosen.map(friendMentionKey));
  return friendMentions(text).flatMap(({ target }) => (left.delete(friendMentionKey(target)) ? target : []));
}
