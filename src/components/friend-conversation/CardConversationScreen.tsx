import { useLocalSearchParams } from 'expo-router';
import { useRef, useState } from 'react';
import { tellUser } from '../../../lib/coded-error';
import { textOr } from '../../../lib/json';
import { personKey, readConversationKey, type ConversationWith } from '../../features/friends/model/conversation-key';
import { ConversationFrame } from '../conversation/ConversationFrame';
import { ProfileCardSheet } from '../friends/ProfileCardSheet';
import { SignedOut } from '../friends/SignedOut';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { TitledPage } from '../shell/TitledPage';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { ScreenState } from '../ui/ScreenState';
import { QuickRow } from './QuickRow';
import { TalkHead } from './TalkHead';
import type { TalkListRef } from './TalkList';
import { TalkMenu } from './TalkMenu';
import { talkTexts as texts } from './texts';
import { Timeline } from './Timeline';
import { useEnding } from './use-ending';
import { usePeer, type Claimed, type Peer } from './use-peer';
import { useRequests } from './use-requests';
import { useSharing } from './use-sharing';
import { useTalk } from './use-talk';
import { WriteRow } from './WriteRow';

/** One conversation. With another person or account it begins anew. */
export function CardConversationScreen() {
  const params = useLocalSearchParams();
  const back = useSafeBack();
  const account = useOrvoStore((state) => state.accountUser?.id);
  const given = (name: string) => textOr(params[name], '');
  const key = given('conversation') || personKey(given('peerId'));
  const to = readConversationKey(key);
  if (account === undefined) return <SignedOut />;
  if (to === null)
    return (
      <TitledPage title="" onBack={back}>
        <ScreenState kind="error" title={texts.nobody} />
      </TitledPage>
    );
  const claimed = { nickname: given('nickname'), avatar: given('avatar'), deviceName: given('deviceName') };
  return <Conversation key={`${account} ${key}`} to={to} claimed={claimed} />;
}

function Conversation({ to, claimed }: { readonly to: ConversationWith; readonly claimed: Claimed }) {
  const back = useSafeBack();
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  const list = useRef<TalkListRef>(null);
  const talk = useTalk(to);
  const peer = usePeer(to, talk.person, talk.isOwn, talk.isSeen, claimed);
  const requests = useRequests(talk);
  const sharing = useSharing(talk, peer);
  const { isEnding, end } = useEnding(peer, back);
  const [opened, open] = useState<'menu' | 'profile' | null>(null);
  const { hasLetters, person } = talk;
  const isPerson = to.kind === 'person';
  // While the user's own computer is away, whoever owns the other one reads what is written here.
  const isToAgent = !isPerson && talk.way === 'letters';
  const close = () => {
    open(null);
  };
  const share = () => {
    requests.share(talk.computers, (computer) => {
      sharing.offer({ computers: [computer] });
    });
  };

  return (
    <ConversationFrame
      ref={host}
      onLayout={onLayout}
      onBack={back}
      keyboard={{ open: keyboardOpen, height: keyboardBottom }}
      bar={
        <TalkHead
          peer={peer}
          isComputer={!isPerson}
          state={isToAgent ? texts.withAgent : stateOf(talk.isSealed, peer)}
          isReading={talk.isRefreshing}
          isBusy={isEnding}
          onBack={back}
          onOpenProfile={() => {
            open('profile');
          }}
          onRefresh={talk.refresh}
          onOpenMenu={() => {
            open('menu');
          }}
        />
      }
      tools={null}
      dock={
        <>
          {isPerson && <QuickRow busy={requests.busy} onRequest={requests.request} onShare={share} />}
          <WriteRow
            writing={talk.writing}
            isAboveKeyboard={keyboardOpen}
            placeholder={isToAgent ? texts.toAgent : texts.toPerson}
            onSend={async (text) => {
              // Nobody carries cards between the user and their own computer.
              if (talk.isOwn && !hasLetters) throw tellUser(texts.unreadable);
              await talk.send(text);
              list.current?.toNewest();
            }}
          />
        </>
      }
    >
      {(endSpace) => (
        <>
          <Timeline
            ref={list}
            talk={talk}
            peer={peer}
            isPerson={isPerson}
            endSpace={endSpace}
            refusing={requests.busy}
            granted={requests.granted}
            onRefuse={requests.refuse}
            onAgree={(request, computers) => {
              sharing.offer({ request, computers });
            }}
          />
          {opened === 'menu' && (
            <TalkMenu
              peer={peer}
              isOwn={talk.isOwn}
              onRequest={requests.request}
              onShare={share}
              onOpenProfile={() => {
                open('profile');
              }}
              onEnd={end}
              onClose={close}
            />
          )}
          {opened === 'profile' && <ProfileCardSheet isOpenAlready userId={person} onClose={close} />}
          {sharing.sheet}
        </>
      )}
    </ConversationFrame>
  );
}

function stateOf(isSealed: boolean, { online }: Peer): string {
  if (isSealed) return texts.sealed;
  return online === undefined ? texts.account : online ? texts.online : texts.offline;
}
