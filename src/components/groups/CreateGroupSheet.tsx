import { useState } from 'react';
import { FlatList, View } from 'react-native';
import { isAbort } from '../../../lib/coded-error';
import { GROUP_DIRECT_JOIN_THRESHOLD } from '../../../shared/friends/group-records';
import type { GroupListEntry } from '../../features/control-plane/clients/model/group-replies';
import type { Friend } from '../../features/control-plane/storage/model/display-payloads';
import { createGroupMaker } from '../../features/friends/groups';
import { personName } from '../../features/friends/model/person-name';
import { makeStyles } from '../../theme/make-styles';
import { everybody, friendList } from '../friends/friend-lists';
import { ListEnd } from '../friends/ListEnd';
import { ListStart } from '../friends/ListStart';
import { useFriendList } from '../friends/use-friend-list';
import { friendsErrorMessage, mobileFriendText } from '../friends/words';
import { usePress } from '../page-work/use-press';
import { SheetModal } from '../status/SheetModal';
import { ButtonPair } from '../ui/ButtonPair';
import { NoteBox } from '../ui/NoteBox';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { TickBox } from '../ui/TickBox';
import { useIsLow } from '../ui/use-is-low';
import { useIsRoomy } from '../ui/use-is-roomy';
import { createTexts as texts } from './texts';
import { useGroupWriter } from './use-group-writer';

interface CreateGroupSheetProps {
  /** Those that there are already. */
  readonly groups: readonly GroupListEntry[] | undefined;
  readonly onClose: () => void;
  readonly onCreated: (groupId: string) => void;
}

const nameOf = ({ remark, nickname, orvoId, userId }: Friend) => personName(remark, nickname, orvoId, userId);

export function CreateGroupSheet({ groups, onClose, onCreated }: CreateGroupSheetProps) {
  const styles = useStyles();
  const writer = useGroupWriter();
  const [make] = useState(() => createGroupMaker(writer));
  const isRoomy = useIsRoomy();
  const isLow = useIsLow();
  // As it was opened: a field that moves while one writes into it would lose the keyboard.
  const [headScrolls] = useState(isLow || !isRoomy);
  const friends = useFriendList(friendList, everybody, true);
  const [name, setName] = useState('');
  const [picks, setPicks] = useState<ReadonlyMap<string, Friend>>(new Map());
  const [failure, setFailure] = useState<string | null>(null);
  const { busy, press } = usePress<'create'>();
  const isCreating = busy !== null;
  // Whoever leaves now would not learn whether the group is there.
  const close = isCreating ? () => undefined : onClose;

  const toggle = (friend: Friend) => {
    setPicks((now) => {
      const next = new Map(now);
      if (!next.delete(friend.userId)) next.set(friend.userId, friend);
      return next;
    });
  };
  const handleCreate = () => {
    setFailure(null);
    const members = [...picks.values()].map((friend) => ({
      accountId: friend.userId,
      memberType: 'human' as const,
      // Everybody in the group reads it: what the user calls them stays here.
      displayName: nameOf({ ...friend, remark: '' }),
    }));
    const wanted = name.trim();
    const isNew = groups !== undefined && groups.every((group) => group.name !== wanted);
    void press('create', () => make(wanted, members, isNew), {
      done: onCreated,
      failed(error) {
        if (!isAbort(error)) setFailure(friendsErrorMessage(error, texts.failed));
      },
    });
  };
  const head = (
    <View style={styles.head}>
      <TextField words aria-label={texts.name} placeholder={texts.name} value={name} onChangeText={setName} returnKeyType="done" />
      <Text variant="caption" tone="quiet">
        {texts.rule(1 + picks.size, GROUP_DIRECT_JOIN_THRESHOLD)}
      </Text>
    </View>
  );
  return (
    <SheetModal
      fields="first"
      title={texts.title}
      beside={texts.beside}
      onClose={close}
      close={texts.close}
      height={isRoomy ? '64%' : '90%'}
      foot={
        <>
          {failure !== null && <NoteBox kind="error" role="alert" text={failure} />}
          <ButtonPair
            isMainWider
            other={{ label: texts.cancel, disabled: isCreating, onPress: close }}
            main={{
              label: isCreating ? texts.creating : texts.create,
              busy: isCreating,
              disabled: name.trim() === '',
              onPress: handleCreate,
            }}
          />
        </>
      }
    >
      {!headScrolls && <View style={styles.fixed}>{head}</View>}
      <FlatList
        data={friends.items}
        extraData={picks}
        keyExtractor={friendList.idOf}
        keyboardShouldPersistTaps="handled"
        renderItem={({ item }) => (
          <Pick
            name={nameOf(item)}
            ticked={picks.has(item.userId)}
            onToggle={() => {
              toggle(item);
            }}
          />
        )}
        style={styles.friends}
        contentContainerStyle={styles.content}
        // Standing still it would leave nothing for the friends.
        ListHeaderComponent={headScrolls ? head : null}
        ListEmptyComponent={<ListStart {...friends} none={mobileFriendText('noFriends')} />}
        ListFooterComponent={<ListEnd {...friends} />}
      />
    </SheetModal>
  );
}

function Pick({ name, ticked, onToggle }: { readonly name: string; readonly ticked: boolean; readonly onToggle: () => void }) {
  const styles = useStyles();
  return (
    <Pressable role="checkbox" aria-checked={ticked} aria-label={name} onPress={onToggle} style={styles.pick}>
      <TickBox ticked={ticked} />
      <Text variant="reading" numberOfLines={1} style={[styles.name, ticked && styles.ticked]}>
        {name}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  fixed: { paddingHorizontal: spacing.xl },
  head: { gap: spacing.md, paddingBottom: spacing.sm },
  friends: { flex: 1 },
  content: { paddingHorizontal: spacing.xl },
  pick: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  name: { flex: 1, minWidth: 0 },
  ticked: { fontWeight: '600' },
}));
