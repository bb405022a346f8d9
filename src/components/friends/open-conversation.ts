import { router } from 'expo-router';
import { personKey } from '../../features/friends/model/conversation-key';
import { normalizeFriendExternalUrl } from '../../features/friends/model/external-link';

export interface ConversationRequest {
  /** With a computer's assistant, whoever owns that computer. */
  readonly peerId: string;
  /** What is shown until the account service has said who this is. */
  readonly nickname: string;
  readonly avatar?: string;
  readonly remark?: string | undefined;
  /** Default: the one with the person. */
  readonly conversation?: string;
  readonly deviceName?: string;
}

/** In a browser all of this stands in the address, which holds only so much. */
const LONGEST_AVATAR = 500;

export function openConversation({
  peerId,
  nickname,
  avatar = '',
  remark = '',
  conversation = personKey(peerId),
  deviceName,
}: ConversationRequest) {
  const picture = avatar.length <= LONGEST_AVATAR ? normalizeFriendExternalUrl(avatar) : null;
  router.push({
    pathname: '/messages/[peerId]',
    // The router decodes once more than it encodes.
    params: { peerId, nickname, avatar: encodeURIComponent(picture ?? ''), remark, conversation, ...(deviceName && { deviceName }) },
  });
}
