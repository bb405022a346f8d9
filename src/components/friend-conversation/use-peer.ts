import { fieldsOf } from '../../../lib/json';
import { peerDisplayName } from '../../features/friends/model/account-card';
import type { ConversationWith } from '../../features/friends/model/conversation-key';
import type { Person } from '../../features/friends/model/person';
import { personName } from '../../features/friends/model/person-name';
import { usePerson } from '../friends/use-person';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { talkTexts as texts } from './texts';

/** What the page's address says of them. Any website can write that. */
export interface Claimed {
  readonly nickname: string;
  readonly avatar: string;
  readonly deviceName: string;
}

export interface Peer {
  readonly id: string;
  /** What the user calls them. */
  readonly name: string;
  /** The same, with the computer whose assistant answers. */
  readonly shownName: string;
  readonly avatar: string;
  /** What the account service knows of them; null until it has answered. */
  readonly known: Person | null;
  /** Undefined while nobody knows. */
  readonly online: boolean | undefined;
}

/** Who somebody is, as the account service says. It is asked each time; until it has answered, what the page's address says counts. */
export function usePeer(to: ConversationWith, id: string, isOwn: boolean, isSeen: boolean, claimed: Claimed): Peer {
  const askAccount = useOrvoStore((state) => state.askAccount);
  const { data: known } = usePerson(id, isSeen && !isOwn);
  const presence = useRead(() => askAccount((calls) => calls.getUserPresence(id)), isSeen && to.kind === 'person');
  const { nickname, avatar } = known ?? claimed;
  const name = isOwn ? texts.me : known === null ? personName(nickname, id) : peerDisplayName(nickname, known.remark);
  const device = to.kind === 'device' ? personName(claimed.deviceName, to.device) : '';
  const { online, visible } = fieldsOf(presence.data);
  return {
    id,
    name,
    shownName: device === '' ? name : `${name} · ${device}`,
    avatar,
    known,
    online: presence.data === null || presence.error !== null ? undefined : online === true && visible === true,
  };
}
