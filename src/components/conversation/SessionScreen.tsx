import { useRef, useState } from 'react';
import { Keyboard } from 'react-native';
import { Composer } from '../composer/Composer';
import { HeldRowId } from '../conversation-rows/HeldMark';
import { ConversationDialogs } from '../conversation-sheets/ConversationDialogs';
import { useLinger } from '../page-work/use-linger';
import { HistoryMediaOnDemand } from '../pictures/history-media-on-demand';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { ScreenState } from '../ui/ScreenState';
import { BarePage } from './BarePage';
import { ConversationBar } from './ConversationBar';
import { ConversationFrame } from './ConversationFrame';
import { FollowedToolGroupStyle } from './FollowedToolGroupStyle';
import { ConversationList, type ConversationListRef } from './list/ConversationList';
import { MessageActionSheet } from './MessageActionSheet';
import { retryableErrorRowId } from './row-actions';
import { useSessionPage } from './session/use-session-page';
import { useUnsent } from './session/use-unsent';
import { SessionTools } from './SessionTools';
import { TAIL_CLOSES_MS, TailListRow } from './TailListRow';
import { conversationTexts } from './texts';
import { TextSelectSheet } from './TextSelectSheet';
import { ToNewest } from './ToNewest';
import { useSpokenAnswer } from './use-spoken-answer';
import { WaitingBubble } from './WaitingBubble';

interface SessionScreenProps {
  readonly id: string;
  /** Opened to look something up: nothing is fetched until the user asks for it. */
  readonly quiet: boolean;
}

const tail = <TailListRow />;

/** One session, live. Another session is another component. */
export function SessionScreen({ id, quiet }: SessionScreenProps) {
  const page = useSessionPage(id, quiet);
  const { rows, sheets } = page;
  const unsent = useUnsent(page.draft, page.missing !== null);
  const loadOlder = useOrvoStore((state) => state.loadOlderMessages);
  const back = useSafeBack();
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  const list = useRef<ConversationListRef>(null);
  const [isAtNewest, setAtNewest] = useState(true);
  /** Somebody works in it here, and no longer only looks something up. */
  const [isUsed, setUsed] = useState(false);
  if (page.isAtWork && !isUsed) setUsed(true);
  const showsTail = useLinger(page.isAtWork, 2 * TAIL_CLOSES_MS);
  useSpokenAnswer(showsTail, page.asks.active, rows);
  const toNewest = () => list.current?.toNewest();
  if (page.missing !== null) return <BarePage why={page.missing} unsent={unsent} onBack={back} />;
  return (
    <ConversationFrame
      ref={host}
      onLayout={onLayout}
      onBack={back}
      keyboard={{ open: keyboardOpen, height: keyboardBottom }}
      bar={<ConversationBar title={page.title} vcs={page.vcs} sync={page.sync} onBack={back} />}
      tools={
        <SessionTools
          id={id}
          selection={page.selection}
          isBusy={page.isBusy}
          onStopSubagent={page.handlers.onStopSubagent}
          onFailure={page.asks.onFailure}
        />
      }
      floating={<ToNewest shown={!isAtNewest} onPress={toNewest} />}
      dock={
        <Composer
          sessionId={id}
          draftContext={page.draft}
          draftSelection={page.selection}
          onDraftRestored={page.restore}
          disabled={page.draft === null}
          busy={page.isBusy}
          onSend={(...prompt) => {
            Keyboard.dismiss();
            toNewest();
            return page.send(...prompt);
          }}
          stopActive={page.stop.isActive}
          stopDisabled={page.stop.isDisabled}
          stopping={page.stop.isOnItsWay}
          onStop={page.stop.press}
        />
      }
    >
      {(endSpace) => (
        <>
          {page.isWaiting && !page.isOutOfReach && <WaitingBubble />}
          {page.isOutOfReach && (
            <ScreenState kind="empty" icon="wifi-off" title={conversationTexts.unread} details={conversationTexts.unreadHint} />
          )}
          {rows.length > 0 && (
            <FollowedToolGroupStyle>
              <HeldRowId value={sheets.held?.id ?? null}>
                <HistoryMediaOnDemand value={quiet && !isUsed}>
                  <ConversationList
                    ref={list}
                    rows={rows}
                    handlers={page.handlers}
                    retryableErrorId={retryableErrorRowId(rows)}
                    tail={showsTail ? tail : null}
                    endSpace={endSpace}
                    onOldest={() => void loadOlder(id)}
                    isLoadingOlder={page.isLoadingOlder}
                    onNewest={setAtNewest}
                  />
                </HistoryMediaOnDemand>
              </HeldRowId>
            </FollowedToolGroupStyle>
          )}
          <MessageActionSheet row={sheets.held} onSelect={sheets.handleActionSelect} onClose={sheets.close} />
          <TextSelectSheet text={sheets.selecting} onClose={sheets.close} />
          <ConversationDialogs sessionId={id} {...page.asks} />
        </>
      )}
    </ConversationFrame>
  );
}
