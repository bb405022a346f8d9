import { useRef, useState } from 'react';
import { FlatList, View } from 'react-native';
import type { FriendNotification } from '../../features/control-plane/storage/model/display-payloads';
import { personName } from '../../features/friends/model/person-name';
import { makeStyles } from '../../theme/make-styles';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { FriendButton } from '../ui/FriendButton';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { notificationList } from './friend-lists';
import { FriendChoice } from './FriendChoice';
import { ListEnd } from './ListEnd';
import { ListStart } from './ListStart';
import { useTabStyles } from './tab-styles';
import { useFriendAction } from './use-friend-action';
import { useFriendList } from './use-friend-list';
import { dateAndTime, mobileFriendText as f, notificationText } from './words';

const filters = ['all', 'unread'] as const;

const nameOf = ({ peerName, peerOrvoId, peerId }: FriendNotification) => personName(peerName, peerOrvoId, peerId);

/** What friends have done. Opening something unread marks it as read. */
export function FriendNotifications() {
  const tab = useTabStyles();
  const styles = useStyles();
  const scroll = useRef<FlatList>(null);
  const [filter, setFilter] = useState<(typeof filters)[number]>('all');
  const [opened, setOpened] = useState<FriendNotification | null>(null);
  const list = useFriendList(notificationList, filter, useFocusedForeground());
  const { busy, holdsUp, act } = useFriendAction();
  const through = list.page?.throughCursor ?? '';
  const open = (notification: FriendNotification) => {
    setOpened(notification);
    // The details stand above the list: out of sight, the press would seem to do nothing.
    scroll.current?.scrollToOffset({ offset: 0, animated: true });
    if (!notification.read) act('read', { operation: 'notifications.read', params: { id: notification.id }, thenRead: list.again });
  };
  return (
    <FlatList
      ref={scroll}
      data={list.items}
      keyExtractor={notificationList.idOf}
      renderItem={({ item }) => <Row notification={item} disabled={holdsUp} onOpen={open} />}
      style={tab.scroll}
      contentContainerStyle={styles.content}
      ListHeaderComponent={
        <View style={styles.head}>
          <Text variant="title" role="heading">
            {f('notifications')}
          </Text>
          <View style={[tab.buttons, styles.spread]}>
            <View style={tab.buttons}>
              <FriendButton
                title={f('readAll')}
                busy={busy === 'read all'}
                disabled={through === '' || holdsUp}
                onPress={() => {
                  act('read all', { operation: 'notifications.read-all', params: { through }, thenRead: list.again });
                }}
              />
              <FriendButton title={f('refresh')} busy={list.isRefreshing} onPress={list.refresh} />
            </View>
            <View style={tab.buttons}>
              <FriendChoice
                names={filters}
                chosen={filter}
                onChoose={(name) => {
                  setFilter(name);
                  setOpened(null);
                }}
              />
            </View>
          </View>
          {opened !== null && (
            <Details
              notification={opened}
              onClose={() => {
                setOpened(null);
              }}
            />
          )}
          <ListStart {...list} none={f('notificationEmpty')} />
        </View>
      }
      ListFooterComponent={<ListEnd {...list} />}
    />
  );
}

function Details({ notification, onClose }: { readonly notification: FriendNotification; readonly onClose: () => void }) {
  const tab = useTabStyles();
  const styles = useStyles();
  return (
    <View style={[tab.panel, styles.details]}>
      <View style={styles.line}>
        <Text variant="label" tone="accent" style={styles.grow}>
          {f('details')}
        </Text>
        <FriendButton title={f('close')} onPress={onClose} />
      </View>
      <Text variant="title">{nameOf(notification)}</Text>
      <Text>{notificationText(notification.kind)}</Text>
      <Text variant="caption" tone="faint">
        {dateAndTime(notification.createdAt)}
      </Text>
    </View>
  );
}

interface RowProps {
  readonly notification: FriendNotification;
  readonly disabled: boolean;
  readonly onOpen: (notification: FriendNotification) => void;
}

function Row({ notification, disabled, onOpen }: RowProps) {
  const styles = useStyles();
  const { read, kind, createdAt } = notification;
  const [name, event] = [nameOf(notification), notificationText(kind)];
  return (
    <Pressable
      role="button"
      aria-label={`${read ? '' : `${f('unread')}: `}${name} ${event}`}
      disabled={disabled}
      onPress={() => {
        onOpen(notification);
      }}
      style={styles.row}
    >
      <View style={[styles.dot, !read && styles.unread]} />
      <View style={styles.grow}>
        <View style={styles.line}>
          <Text variant="reading" tone={read ? 'quiet' : 'plain'} numberOfLines={1} style={[styles.name, !read && styles.strong]}>
            {name}
          </Text>
          <Text variant="caption" tone="faint">
            {dateAndTime(createdAt)}
          </Text>
        </View>
        <Text variant="line" tone={read ? 'quiet' : 'plain'}>
          {event}
        </Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  content: { padding: spacing.lg, paddingBottom: spacing.xxl },
  head: { gap: spacing.xs, paddingBottom: spacing.sm },
  spread: { justifyContent: 'space-between' },
  details: { marginTop: spacing.sm, paddingRight: spacing.sm, borderColor: colors.hairlineStrong },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.sm },
  grow: { flexGrow: 1, flexShrink: 1, flexBasis: 0 },
  row: { minHeight: 64, flexDirection: 'row', gap: 10, paddingVertical: 10 },
  dot: { width: 6, height: 6, marginTop: 8, borderRadius: 3 },
  unread: { backgroundColor: colors.danger },
  name: { flexGrow: 1, flexShrink: 1 },
  strong: { fontWeight: '600' },
}));
