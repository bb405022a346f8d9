import { Stack, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { PENDING_ID } from '../../features/control-plane/prompts/model/pending-first-message';
import { SignedIn } from '../account/SignedIn';
import { SeenOnItsWay } from '../conversation-rows/OwnBubble';
import { HistoryDrawer } from '../history/HistoryDrawer';
import { useLinger } from '../page-work/use-linger';
import { useSafeBack } from '../shell/back/use-safe-back';
import { useIsBuried } from '../shell/use-is-buried';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { BarePage } from './BarePage';
import { OpenHistory } from './ConversationBar';
import { PendingScreen } from './PendingScreen';
import { SessionScreen } from './SessionScreen';
import { conversationTexts as texts } from './texts';

/** The page of a conversation, whether its session exists already or not. */
export function ConversationScreen() {
  const { id } = useLocalSearchParams<{ id?: string }>();
  const isBuried = useIsBuried();
  return (
    <>
      <Stack.Screen options={{ headerShown: false }} />
      {(!isBuried || id === PENDING_ID) && <Conversation />}
    </>
  );
}

function Conversation() {
  const { id, history } = useLocalSearchParams<{ id?: string; history?: string }>();
  useSurfaceTag('session');
  const [showsHistory, setShowsHistory] = useState(false);
  const wasPending = useLinger(id === PENDING_ID, 1000);
  return (
    <SignedIn>
      {!id && <Nowhere />}
      <OpenHistory
        value={() => {
          setShowsHistory(true);
        }}
      >
        {id === PENDING_ID && <PendingScreen />}
        <SeenOnItsWay value={wasPending}>
          {id && id !== PENDING_ID && <SessionScreen key={id} id={id} quiet={history === '1'} />}
        </SeenOnItsWay>
      </OpenHistory>
      <HistoryDrawer
        open={showsHistory}
        onClose={() => {
          setShowsHistory(false);
        }}
      />
    </SignedIn>
  );
}

function Nowhere() {
  const back = useSafeBack();
  useChatStatusNotice({ kind: 'error', text: texts.missing, details: texts.missingId }, { surface: 'conversation', active: true });
  return <BarePage why={texts.missingId} onBack={back} />;
}
