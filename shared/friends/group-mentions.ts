// Who is named with an "@" in a group message.
import { groupMessagePlainText } from './group-card';

const GROUP_MENTION_ALL_TOKENS = ['all', '所有人', '全体成员', '全体'];

/** An "@" counts at the start and after what parts words; the sign that ends one name may begin the next. */
const mention = /(?:^|[\s([{，。！？、：；])@([^\s@,;，。！？、：；)\]}]{1,64})/g;

/** A name as it is compared: without its "@", whatever its case. */
export const mentionKey = (name: string) => name.trim().replace(/^@+/, '').toLocaleLowerCase();

/** Each name once, as it was written first. */
export function parseGroupMentions(text: string): readonly string[] {
  const names = new Map<string, string>();
  for (const [, name = ''] of groupMessagePlainText(text).matchAll(mention)) {
    const key = name.trim().toLocaleLowerCase();
    if (!names.has(key)) names.set(key, name.trim());
  }
  return [...names.values()];
}

export const isGroupMentionAllToken = (name: string): boolean => GROUP_MENTION_ALL_TOKENS.includes(mentionKey(name));

export function hasGroupMentionAll(text: string, mentions: readonly string[] = []): boolean {
  return [...mentions, ...parseGroupMentions(text)].some(isGroupMentionAllToken);
}
