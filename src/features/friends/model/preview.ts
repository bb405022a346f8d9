// The line that a conversation has in the list.
import { fieldsOf, isText, textOr } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import { announcedFiles } from '../../../../shared/friends/group-files';
import { decodeShareCard } from '../../../../shared/friends/share-card';

const events: Readonly<Record<string, string>> = {
  'friend.request.received': '申请添加你为好友',
  'friend.request.accepted': '已成为好友，可以开始聊天了',
  'friend.device.available': '好友向你共享了一台设备',
  'friend.device.shared': '你共享了一台设备',
  'friend.device.revoked': '设备共享已取消',
};

/** How much of a long text a list of conversations shows, and the phone keeps for it. */
export const LONGEST_PREVIEW = 200;

/** Of the newest letter. */
export function formatMobileConversationPreview(letter: unknown): string {
  const { direction, eventKind, text } = fieldsOf(letter);
  if (direction === 'event') return entryOf(events, textOr(eventKind, '')) ?? '好友信息已更新';
  if (!isText(text)) return '此消息的本地保存期限已过';
  const card = decodeShareCard(text);
  if (card === null) return announcedFiles(text);
  if (card.kind === 'request') return '[设备权限申请]';
  return card.state === 'approved' ? '[已同意设备共享]' : '[已拒绝设备申请]';
}
