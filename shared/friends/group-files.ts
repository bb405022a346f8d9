// A text that goes with files sent to a group: which group, and what they are called.
import { firstUnits } from '../../lib/cut-text';
import { isNumber, isText, listOf, textOr, type Unchecked, trimmedOf } from '../../lib/json';
import { cardFields } from './card-fields';

const GROUP_FILE_TRANSPORT_KEY = 'orvoFriendGroupFileTransport';

interface GroupFileTransport {
  readonly groupId: string;
  readonly groupName: string;
  readonly files: readonly string[];
}

/** What was given, as text; the fallback for what is missing, empty or no plain value. */
export function writtenText(value: unknown, fallback: string): string {
  const text = isNumber(value) || typeof value === 'boolean' ? String(value) : textOr(value, '');
  return text === '' ? fallback : text;
}

export function encodeGroupFileTransportText({ groupId, groupName, files }: Unchecked<GroupFileTransport>): string {
  return JSON.stringify({
    [GROUP_FILE_TRANSPORT_KEY]: 1,
    groupId: firstUnits(writtenText(groupId, '').trim(), 64),
    groupName: firstUnits(writtenText(groupName, '').trim(), 120),
    files: listOf(files)
      .slice(0, 8)
      .map((name) => firstUnits(writtenText(name, 'file'), 180)),
  });
}

/** Undefined for any other text. */
export function decodeGroupFileTransportText(text: string | undefined): GroupFileTransport | undefined {
  if (text?.includes(GROUP_FILE_TRANSPORT_KEY) !== true) return undefined;
  const card = cardFields(text);
  const groupId = trimmedOf(card['groupId']);
  if (card[GROUP_FILE_TRANSPORT_KEY] !== 1 || groupId === '') return undefined;
  const files = listOf(card['files']).filter((name): name is string => isText(name) && name.trim() !== '');
  return { groupId, groupName: trimmedOf(card['groupName']), files };
}

export const isGroupFileTransportText = (text: string): boolean => decodeGroupFileTransportText(text) !== undefined;

/** What people read in the place of such a text. Any other stays as it is. */
export function announcedFiles(text: string): string {
  const files = decodeGroupFileTransportText(text)?.files;
  if (files === undefined) return text;
  return files.length === 0 ? '附件' : `附件：${files.join('、')}`;
}
