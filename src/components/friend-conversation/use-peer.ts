import { fieldsOf, textOr } from '../../../lib/json';
import { peerDisplayName } from '../../features/friends/model/account-card';
import type { ConversationWith } from '../../features/friends/model/conversation-key';
import { personName } from '../../features/friends/model/person-name';
import { useKeptRead } from '../page-work/use-kept-read';
import { useRead } from '../page-work/use-read';
import { useApp } from '../shell/app-core';
import { talkTexts as texts } from './texts';

/** What the page's address says of them. Any website can write that. */
export interface Claimed {
  readonly nickname: string;
  readonly remark: string;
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
  readonly known: { readonly nickname: string; readonly remark: string; readonly orvoId: string } | null;
  /** Undefined while nobody knows. */
  readonly online: boolean | undefined;
}

/** Who somebody is, by the account service: it is asked each time, and the address counts until it has answered. */
export function usePeer(to: ConversationWith, id: string, isOwn: boolean, isSeen: boolean, claimed: Claimed): Peer {
  const friendCommand = useApp((state) => state.friendCommand);
  const askAccount = useApp((state) => state.askAccount);
  const { data } = useKeptRead(`person ${id}`, async () => fieldsOf(await friendCommand('show', { peer: id })), isSeen && !isOwn);
  const presence = useRead(() => askAccount((calls) => calls.getUserPresence(id)), isSeen && to.kind === 'person');
  const text = (name: string) => textOr(data?.[name], '');
  const known = data === null ? null : { nickname: text('nickname'), remark: text('remark'), orvoId: text('orvoId') };
  const { nickname, remark } = known ?? claimed;
  const name = isOwn ? texts.me : known === null ? personName(remark, nickname, id) : peerDisplayName(nickname, remark);
  const device = to.kind === 'device' ? personName(claimed.deviceName, to.device) : '';
  const { online, visible } = fieldsOf(presence.data);
  return {
    id,
    name,
    shownName: device === '' ? name : `${name} · ${device}`,
    avatar: data === null ? claimed.avatar : text('avatar'),
    known,
    online: presence.data === null || presence.error !== null ? undefined : online === true && visible === true,
  };
}
