import { useIsFocused, useNavigation } from 'expo-router';
import { useEffect } from 'react';
import { ScrollView, View } from 'react-native';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { pendingDeliveryState } from '../../features/control-plane/prompts/model/delivery-state';
import { partsOnTheWay } from '../../features/control-plane/prompts/model/parts-on-the-way';
import { PENDING_ID } from '../../features/control-plane/prompts/model/pending-first-message';
import type { PendingFirstMessage } from '../../features/control-plane/prompts/model/pending-first-message';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { Composer } from '../composer/Composer';
import { UserRow } from '../conversation-rows/UserRow';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { useFirstQuery } from '../status/use-first-query';
import { usePreparationNotice } from '../status/use-preparation-notice';
import { Button } from '../ui/Button';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { ConversationBar } from './ConversationBar';
import { ConversationFrame } from './ConversationFrame';
import { TailStatus } from './TailStatus';
import { conversationTexts as texts } from './texts';

const nothing = () => undefined;
const AGAIN_MS = 400;

/** The page of a session that does not exist yet: its first message, and how that fares. It becomes the session by itself. */
export function PendingScreen() {
  const styles = useStyles();
  const pending = useOrvoStore((state) => state.pendingFirstMessage);
  const back = useSafeBack();
  useBecomeSession(pending, back);
  const query = useFirstQuery(true);
  const copy = deviceCopy();
  const state = pending === null ? 'sending' : pendingDeliveryState(pending);
  return (
    <ConversationFrame
      onBack={back}
      bar={<ConversationBar title={texts.newSession} onBack={back} />}
      tools={<Choices pending={pending} />}
      dock={
        <>
          <View style={styles.line}>
            <View style={styles.state}>
              <TailStatus label={copy.outbox[state]} sinceMs={pending?.since} />
            </View>
            {pending !== null && <WayOut pending={pending} onBack={back} onQuery={query} />}
          </View>
          <Composer draftContext={null} disabled busy={false} onSend={nothing} onStop={nothing} />
        </>
      }
    >
      {(endSpace) => pending !== null && <FirstMessage pending={pending} endSpace={endSpace} onQuery={query} />}
    </ConversationFrame>
  );
}

/**
 * Goes on to the session once it is there. Goes back to where the message was written when it could not be sent, or when there is none: a
 * browser's history can lead here long after it was sent.
 */
function useBecomeSession(pending: PendingFirstMessage | null, back: () => void): void {
  const consume = useOrvoStore((state) => state.consumePendingFirstMessage);
  const isInFront = useIsFocused();
  const hasNone = usePreparationNotice(pending === null, { enabled: isInFront, scopeKey: PENDING_ID });
  const { status, sessionId } = pending ?? {};
  const { setParams } = useNavigation<{ setParams(params: object): void }>();
  useEffect(() => {
    // A browser leads back to a page as it was when it was left.
    if (!isInFront || status !== 'ready' || sessionId === undefined) return;
    setParams({ id: sessionId });
    void consume();
  }, [isInFront, status, sessionId, consume, setParams]);
  const isOver = status === 'error' || hasNone;
  useEffect(() => {
    if (!isOver) return undefined;
    back();
    // Whoever has just come back to this page is not taken further by the same tap.
    return clock.schedule(back, AGAIN_MS);
  }, [isOver, back]);
}

function Choices({ pending }: { readonly pending: PendingFirstMessage | null }) {
  const styles = useStyles();
  return (
    <View style={styles.choices}>
      {[pending?.model?.modelId ?? texts.model, pending?.thinkingLevel ?? texts.thinkingLevel].map((choice, index) => (
        <Text key={index} variant="caption" tone="quiet" numberOfLines={1} inBar>
          {choice}
        </Text>
      ))}
    </View>
  );
}

interface FirstMessageProps {
  readonly pending: PendingFirstMessage;
  readonly endSpace: number;
  readonly onQuery: () => void;
}

function FirstMessage({ pending, endSpace, onQuery }: FirstMessageProps) {
  const styles = useStyles();
  const { clientRequestId, text, status, draftHandoff } = pending;
  const files = draftHandoff?.attachments ?? [];
  const isUnclear = status === 'unconfirmed';
  const row = {
    kind: 'user',
    id: `opt_${clientRequestId}`,
    parts: files.length > 0 ? partsOnTheWay(text, files) : [{ type: 'text', text: text.trim() || texts.attachment } as const],
    deliveryState: pendingDeliveryState(pending),
    unconfirmed: isUnclear ? true : undefined,
  } as const;
  return (
    <ScrollView contentContainerStyle={[styles.content, { paddingBottom: endSpace }]}>
      <Pressable accessible={false} disabled={!isUnclear} onPress={onQuery}>
        <UserRow row={row} pale onQueryUnknown={onQuery} />
      </Pressable>
    </ScrollView>
  );
}

interface WayOutProps {
  readonly pending: PendingFirstMessage;
  readonly onBack: () => void;
  readonly onQuery: () => void;
}

/** Back with it while nothing has left the phone; or asking what became of it. */
function WayOut({ pending, onBack, onQuery }: WayOutProps) {
  const withdraw = useOrvoStore((state) => state.withdrawPendingFirstMessage);
  const { publish, clear } = useChatStatusNotice(null, { surface: 'conversation-action', sessionId: PENDING_ID, active: true });
  const { deliveryActions } = deviceCopy();
  const { status, clientRequestId, originalOutboxDurable, promptIssued, sessionId } = pending;
  if (status === 'unconfirmed') return <Button kind="quiet" size="small" label={deliveryActions.query} onPress={onQuery} />;
  if (status !== 'creating' || !originalOutboxDurable || promptIssued || sessionId !== undefined) return null;
  const takeBack = async () => {
    try {
      if (await withdraw(clientRequestId)) onBack();
    } catch {
      publish({ kind: 'error', text: deliveryActions.recallUnknown, actions: [{ label: texts.understood, onPress: clear, closes: true }] });
    }
  };
  return <Button kind="quiet" size="small" label={deliveryActions.withdraw} onPress={() => void takeBack()} />;
}

const useStyles = makeStyles(({ colors, size, spacing }) => ({
  choices: {
    minHeight: 41,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: 22,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  content: { paddingTop: 14, paddingHorizontal: spacing.md },
  line: {
    minHeight: size.touchMin,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    marginRight: -spacing.sm,
    paddingBottom: 2,
  },
  state: { flexShrink: 1 },
}));
