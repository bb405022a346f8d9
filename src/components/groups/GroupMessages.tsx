import type { Ref } from 'react';
import type { GroupMessage } from '../../../shared/friends/group-records';
import { isOwnMessage } from '../../features/friends/groups';
import { TalkList, type TalkListRef } from '../friend-conversation/TalkList';
import { GroupBubble } from './GroupBubble';

interface GroupMessagesProps {
  readonly ref: Ref<TalkListRef>;
  readonly messages: readonly GroupMessage[];
  readonly me: string;
}

export function GroupMessages({ ref, messages, me }: GroupMessagesProps) {
  const items = messages.map((message) => ({
    id: message.messageId,
    length: message.text.length,
    content: <GroupBubble message={message} isOwn={isOwnMessage(message, me)} />,
  }));
  // What has failed lies over the upper end, and covers no message there.
  return <TalkList ref={ref} items={items} above={null} endSpace={END_SPACE} />;
}

const END_SPACE = 12;
