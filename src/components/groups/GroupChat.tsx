import { useIsFocused } from 'expo-router';
import { useRef, useState } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isAbort } from '../../../lib/coded-error';
import { groupMessagePlainText } from '../../../shared/friends/group-card';
import type { GroupListEntry } from '../../features/control-plane/clients/model/group-replies';
import { createGroupSender, isOwnMessage, leaveGroup, readGroupTalk, withMessage, type GroupTalk } from '../../features/friends/groups';
import { personName } from '../../features/friends/model/person-name';
import { useBackButton } from '../../platform/back-button';
import { makeStyles } from '../../theme/make-styles';
import type { TalkListRef } from '../friend-conversation/TalkList';
import { useWriting } from '../friend-conversation/use-writing';
import { ListNote } from '../friends/ListNote';
import { useSpokenNews } from '../friends/use-spoken-news';
import { friendsErrorMessage } from '../friends/words';
import { useBeat } from '../page-work/use-beat';
import { useKeptRead } from '../page-work/use-kept-read';
import { usePress } from '../page-work/use-press';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { GroupHead } from './GroupHead';
import { GroupMessages } from './GroupMessages';
import { GroupWriteRow } from './GroupWriteRow';
import { chatTexts as texts, listTexts } from './texts';
import { useGroupWriter } from './use-group-writer';

interface GroupChatProps {
  readonly groupId: string;
  /** As the list has it, until the group has been read. */
  readonly listed: Pick<GroupListEntry, 'name' | 'memberCount'> | undefined;
  readonly onBack: () => void;
  readonly onLeft: () => void;
}

const BEAT_MS = 5000;
const nobody: GroupTalk['members'] = [];

/** One group's conversation, read anew again and again while it is seen. */
export function GroupChat({ groupId, listed, onBack, onLeft }: GroupChatProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  const writer = useGroupWriter();
  const { ask, write, me } = writer;
  const list = useRef<TalkListRef>(null);
  const isSeen = useFocusedForeground();
  const talk = useKeptRead<GroupTalk>(`group ${groupId}`, (_signal, shown) => readGroupTalk(ask, groupId, shown), isSeen);
  // A slow answer holds up no later question.
  const beat = () => {
    void talk.again();
    return Promise.resolve();
  };
  useBeat(beat, isSeen && BEAT_MS);
  useBackButton(useIsFocused() ? onBack : undefined);
  const { busy, press } = usePress<'leave'>();
  const [failure, setFailure] = useState<string | null>(null);
  const { data, error } = talk;
  const messages = data?.messages;
  useSpokenNews(messages && newestOf(messages, me));
  const ownSaying = (text: string) => messages?.filter((message) => message.text === text && isOwnMessage(message, me));
  const writing = useWriting(
    `group:${groupId}`,
    messages,
    ({ text, before }) => ownSaying(text)?.some(({ messageId }) => !before.includes(messageId)) === true,
  );
  const [sendText] = useState(() => createGroupSender(writer, groupId, writing.lastTry));

  const tell = (reason: unknown, fallback: string) => {
    if (!isAbort(reason)) setFailure(friendsErrorMessage(reason, fallback));
  };
  const handleSend = async (text: string, targets: readonly string[]) => {
    setFailure(null);
    const sent = await sendText(text, targets, ownSaying(text)?.length === 0);
    if (messages === undefined) void talk.again();
    else talk.keep((now) => now.data && withMessage(now.data, sent));
    list.current?.toNewest();
  };
  const handleLeave = () => {
    setFailure(null);
    void press('leave', () => leaveGroup(write, ask, groupId), {
      done: onLeft,
      failed(reason) {
        tell(reason, texts.leaveFailed);
      },
    });
  };
  // The failure of an action stays until the next action; that of a read, until a read succeeds.
  const trouble = failure ?? (error === null || isAbort(error) ? null : friendsErrorMessage(error, texts.failed));
  return (
    <View ref={host} onLayout={onLayout} style={[styles.page, { paddingBottom: keyboardOpen ? keyboardBottom : bottom }]}>
      <GroupHead
        name={personName(data?.name, listed?.name, listTexts.tag)}
        heads={data?.members.length ?? listed?.memberCount ?? 0}
        isLeaving={busy !== null}
        onBack={onBack}
        onLeave={handleLeave}
      />
      <View style={styles.body}>
        {messages !== undefined && messages.length > 0 ? (
          <GroupMessages ref={list} messages={messages} me={me} />
        ) : (
          <View style={styles.middle}>
            {messages !== undefined && (
              <Text tone="quiet" style={styles.words}>
                {texts.none}
              </Text>
            )}
            {messages === undefined && trouble === null && <Spinner size="large" />}
          </View>
        )}
        {trouble !== null && (
          // Over the messages: they do not move when it comes and goes.
          <View style={styles.trouble}>
            <ListNote kind="trouble" text={trouble} />
          </View>
        )}
      </View>
      <View style={styles.dock}>
        <GroupWriteRow
          writing={writing}
          members={data?.members ?? nobody}
          onSend={handleSend}
          onFailed={(reason) => {
            tell(reason, texts.sendFailed);
          }}
        />
      </View>
    </View>
  );
}

/** What somebody else has written last. */
function newestOf(messages: GroupTalk['messages'], me: string) {
  const message = messages.findLast((one) => !isOwnMessage(one, me));
  if (message === undefined) return null;
  const { messageId: id, senderName, senderAccountId, text } = message;
  return { id, from: personName(senderName, senderAccountId), text: groupMessagePlainText(text) };
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1 },
  body: { flex: 1 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: spacing.xxl },
  words: { textAlign: 'center' },
  trouble: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.xs,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
  dock: { paddingBottom: spacing.sm },
}));
