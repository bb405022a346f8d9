import { useState } from 'react';
import { FlatList, View } from 'react-native';
import type { Friend } from '../../features/control-plane/storage/model/display-payloads';
import { personName } from '../../features/friends/model/person-name';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { FriendButton } from '../ui/FriendButton';
import { Text } from '../ui/Text';
import { everybody, friendList } from './friend-lists';
import { FriendRow, type FriendDeed } from './FriendRow';
import { FriendSearch } from './FriendSearch';
import { ListEnd } from './ListEnd';
import { ListStart } from './ListStart';
import { RemarkDialog } from './RemarkDialog';
import { useTabStyles } from './tab-styles';
import { useFriendAction } from './use-friend-action';
import { useFriendList } from './use-friend-list';
import { mobileFriendText as f } from './words';

interface FriendsTabProps {
  readonly onOpenProfile: (userId: string) => void;
  readonly onShowMyCard: () => void;
  readonly onGoAdd: () => void;
}

/** The user's friends, and what can be done with each of them. */
export function FriendsTab({ onOpenProfile, onShowMyCard, onGoAdd }: FriendsTabProps) {
  const tab = useTabStyles();
  const styles = useStyles();
  const [searched, setSearched] = useState(everybody);
  const [named, setNamed] = useState<Friend | null>(null);
  const list = useFriendList(friendList, searched, useFocusedForeground());
  const { busy, holdsUp, act } = useFriendAction();

  const search = (next: string) => {
    if (next === searched) list.refresh();
    else setSearched(next);
  };
  const rename = ({ userId: peer }: Friend, name: string) => {
    act(`${peer} remark`, {
      operation: 'remark',
      params: { peer, name },
      thenRead: list.again,
      done() {
        setNamed(null);
      },
    });
  };
  const begin = (deed: FriendDeed, friend: Friend) => {
    if (deed === 'remark') {
      setNamed(friend);
      return;
    }
    const name = personName(friend.remark, friend.nickname, friend.userId);
    showDialog({
      title: `${f(deed)} · ${name}`,
      message: f(deed === 'remove' ? 'removeConfirm' : 'blockConfirm'),
      buttons: [
        { text: f('cancel'), style: 'cancel' },
        {
          text: f(deed),
          style: 'destructive',
          onPress: () => {
            const { userId: peer } = friend;
            act(`${peer} ${deed}`, { operation: deed, params: { peer }, thenRead: list.again });
          },
        },
      ],
    });
  };
  return (
    <>
      <FlatList
        data={list.items}
        keyExtractor={friendList.idOf}
        renderItem={({ item }) => <FriendRow friend={item} busy={busy} holdsUp={holdsUp} onOpenProfile={onOpenProfile} onDo={begin} />}
        keyboardShouldPersistTaps="handled"
        style={tab.scroll}
        contentContainerStyle={styles.content}
        ListHeaderComponent={
          <View style={styles.head}>
            <View style={tab.block}>
              <Text variant="title" role="heading">
                {f('friends')}
              </Text>
              <Text variant="caption" tone="quiet">
                {f('permissionsHint')}
              </Text>
              <View style={tab.buttons}>
                <FriendButton title={f('refresh')} busy={list.isRefreshing} onPress={list.refresh} />
                <FriendButton title={f('add')} onPress={onGoAdd} />
                <FriendButton title={f('myCard')} onPress={onShowMyCard} />
              </View>
            </View>
            <FriendSearch onSearch={search} />
            <ListStart {...list} none={f(searched === everybody ? 'noFriends' : 'noResults')} />
          </View>
        }
        ListFooterComponent={<ListEnd {...list} />}
      />
      {named !== null && (
        <RemarkDialog
          remark={named.remark}
          isSaving={busy === `${named.userId} remark`}
          onSave={(name) => {
            rename(named, name);
          }}
          onClose={() => {
            setNamed(null);
          }}
        />
      )}
    </>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  content: { gap: spacing.md, padding: spacing.lg, paddingBottom: spacing.xxl },
  head: { gap: spacing.md },
}));
