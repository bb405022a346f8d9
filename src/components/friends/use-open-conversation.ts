import { router } from 'expo-router';
import { personKey } from '../../features/friends/model/conversation-key';
import { normalizeFriendExternalUrl } from '../../features/friends/model/external-link';
import type { Person } from '../../features/friends/model/person';
import { useCore } from '../shell/app-core';
import { personAnswer } from './use-person';

export interface ConversationRequest extends Partial<Person> {
  /** With a computer's assistant, whoever owns that computer. */
  readonly peerId: string;
  /** Default: the one with the person. */
  readonly conversation?: string;
  readonly deviceName?: string;
}

/** In a browser the page's address holds only so much. */
const LONGEST_AVATAR = 500;

/** What is known of somebody is shown until the account service has said who this is. */
export function useOpenConversation() {
  const { lastAnswers } = useCore();
  return ({ peerId, conversation = personKey(peerId), deviceName, ...known }: ConversationRequest) => {
    const { nickname = '', remark = '', orvoId = '', avatar = '' } = known;
    // What the user calls a friend is theirs alone: in a browser whoever serves the app reads its addresses.
    if (remark !== '') lastAnswers.keeper(personAnswer(peerId))({ nickname, remark, orvoId, avatar } satisfies Person);
    const picture = avatar.length <= LONGEST_AVATAR ? normalizeFriendExternalUrl(avatar) : null;
    router.push({
      pathname: '/messages/[peerId]',
      // The router decodes once more than it encodes.
      params: { peerId, nickname, avatar: encodeURIComponent(picture ?? ''), conversation, ...(deviceName && { deviceName }) },
    });
  };
}
