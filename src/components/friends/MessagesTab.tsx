import { FlatList, View } from 'react-native';
import { capText } from '../../../lib/cut-text';
import { makeStyles } from '../../theme/make-styles';
import { TalkPage } from '../friend-conversation/TalkPage';
import { useAhead } from '../shell/lazy-page';
import { Pressable } from '../ui/Pressable';
import { RowName } from '../ui/rows/RowName';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { ComputerTile } from './ComputerTile';
import { FriendAvatar } from './FriendAvatar';
import { FriendRequests } from './FriendRequests';
import { ListStart } from './ListStart';
import { useTabStyles } from './tab-styles';
import { conversationTexts, dotColors } from './texts';
import { useConversations, type ConversationLine } from './use-conversations';
import { mobileFriendText as f, shortTime } from './words';

/** Who wants to talk, and whom one talks to. */
export function MessagesTab() {
  const tab = useTabStyles();
  const styles = useStyles();
  const { lines, isWaiting, hasFailed, again, open } = useConversations();
  useAhead(TalkPage);
  return (
    <FlatList
      data={lines}
      keyExtractor={({ key }) => key}
      renderItem={({ item }) => <Line line={item} onOpen={open} />}
      style={tab.scroll}
      contentContainerStyle={styles.content}
      ListHeaderComponent={
        <View style={styles.head}>
          <FriendRequests onAccepted={again} />
          <Text variant="label" tone="faint" role="heading">
            {f('messages')}
          </Text>
          <ListStart items={lines} isLoading={isWaiting} hasFailed={hasFailed} none={f('empty')} />
        </View>
      }
    />
  );
}

/** A friend's letter may be long, of which a line shows little. */
const LONGEST_PREVIEW = 100;

function Line({ line, onOpen }: { readonly line: ConversationLine; readonly onOpen: (line: ConversationLine) => void }) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  const { title, preview, at, unread, isComputer, request } = line;
  const isNew = unread > 0;
  const count = unread > 99 ? '99+' : String(unread);
  const words = capText(preview.trim(), LONGEST_PREVIEW);
  const end = (
    <View style={[styles.end, !isRoomy && styles.below]}>
      <Text variant="caption" tone="faint">
        {shortTime(at)}
      </Text>
      <View style={[styles.count, isNew && styles.counted]}>
        {isNew && (
          <Text variant="tiny" tone="onAccent" inBar style={styles.new}>
            {count}
          </Text>
        )}
      </View>
    </View>
  );
  return (
    <Pressable
      role="button"
      aria-label={[title, words, shortTime(at), ...(isNew ? [conversationTexts.unread(count)] : [])].join('，')}
      onPress={() => {
        onOpen(line);
      }}
      style={styles.line}
    >
      {isComputer ? <ComputerTile dot={dotColors.on} /> : <FriendAvatar avatar={request.avatar} name={title} size={42} />}
      <View style={[styles.words, !isRoomy && styles.tall]}>
        <RowName variant="reading" style={isNew && styles.new}>
          {title}
        </RowName>
        <Text variant="line" tone={isNew ? 'plain' : 'quiet'} numberOfLines={1}>
          {words}
        </Text>
        {!isRoomy && end}
      </View>
      {isRoomy && end}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  content: { padding: spacing.lg, paddingBottom: spacing.xxl },
  head: { gap: spacing.lg, paddingBottom: spacing.xs },
  line: { minHeight: 64, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  words: { flex: 1, minWidth: 0 },
  new: { fontWeight: '700' },
  tall: { paddingVertical: spacing.sm },
  end: { alignItems: 'flex-end', gap: spacing.xxs },
  // Beside large letters there is no room for it.
  below: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  // Its room is there before the first letter comes.
  count: { minWidth: 20, minHeight: 20, paddingHorizontal: 6, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  counted: { backgroundColor: colors.accentDeep },
}));
