import { useState } from 'react';
import { FlatList, RefreshControl, View } from 'react-native';
import { isAbort } from '../../../lib/coded-error';
import { answerGroupInvite, type GroupLists } from '../../features/friends/groups';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ListNote } from '../friends/ListNote';
import { useTabStyles } from '../friends/tab-styles';
import { friendsErrorMessage, mobileFriendText } from '../friends/words';
import { usePress } from '../page-work/use-press';
import type { Reading } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { FriendButton } from '../ui/FriendButton';
import { Text } from '../ui/Text';
import { GroupRow } from './GroupRow';
import { InviteCard, type InviteAnswer } from './InviteCard';
import { listTexts as texts } from './texts';

interface GroupListProps {
  readonly lists: Reading<GroupLists>;
  readonly onOpen: (groupId: string) => void;
  readonly onCreate: () => void;
}

const nothing: GroupLists = { groups: [], invites: [] };

/** The user's groups, and who wants them in another one. */
export function GroupList({ lists, onOpen, onCreate }: GroupListProps) {
  const tab = useTabStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const ask = useOrvoStore((state) => state.askAccount);
  const write = useOrvoStore((state) => state.writeAccount);
  const { busy, press } = usePress<string>();
  const [failure, setFailure] = useState<string | null>(null);
  const { groups, invites } = lists.data ?? nothing;
  const trouble = failure ?? (lists.error === null ? null : friendsErrorMessage(lists.error, texts.failed));

  const handleRespondInvite = (id: string, how: InviteAnswer) => {
    setFailure(null);
    void press(`${id} ${how}`, () => answerGroupInvite(write, ask, id, how), {
      done(joined) {
        void lists.again();
        if (how === 'accept' && joined !== '') onOpen(joined);
      },
      failed(error) {
        // It may have been answered on another phone.
        void lists.again();
        if (!isAbort(error)) setFailure(friendsErrorMessage(error, texts.answerFailed));
      },
    });
  };
  const refresh = () =>
    void press('refresh', lists.again, {
      done() {
        setFailure(null);
      },
    });
  return (
    <FlatList
      data={groups}
      keyExtractor={({ groupId }) => groupId}
      renderItem={({ item }) => <GroupRow group={item} onOpen={onOpen} />}
      refreshControl={<RefreshControl refreshing={busy === 'refresh'} onRefresh={refresh} tintColor={colors.accentBright} />}
      style={tab.scroll}
      contentContainerStyle={styles.content}
      ListHeaderComponent={
        <View style={styles.head}>
          <View style={styles.top}>
            <Text variant="line" tone="quiet" style={styles.title}>
              {texts.title}
            </Text>
            <FriendButton lit icon="plus" title={texts.create} onPress={onCreate} />
          </View>
          {trouble !== null && (
            <View style={styles.trouble}>
              <ListNote kind="trouble" text={trouble} />
              <FriendButton title={mobileFriendText('refresh')} busy={busy === 'refresh'} onPress={refresh} />
            </View>
          )}
          {invites.length > 0 && (
            <View style={styles.invites}>
              <Text variant="label" tone="faint" role="heading">
                {texts.invites(invites.length)}
              </Text>
              {invites.map((invite) => (
                <InviteCard
                  key={invite.inviteId}
                  invite={invite}
                  busy={(['accept', 'decline'] as const).find((how) => busy === `${invite.inviteId} ${how}`) ?? null}
                  onAnswer={(how) => {
                    handleRespondInvite(invite.inviteId, how);
                  }}
                />
              ))}
            </View>
          )}
          {/* Invitations that are read with them would push it away. */}
          {(lists.data !== null || !lists.loading) && (
            <Text variant="label" tone="faint" role="heading">
              {lists.data === null ? texts.own : texts.groups(groups.length)}
            </Text>
          )}
          {groups.length === 0 && lists.loading && <ListNote kind="waiting" />}
          {groups.length === 0 && !lists.loading && trouble === null && <ListNote kind="nothing" text={texts.none} />}
        </View>
      }
    />
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  content: { padding: spacing.lg, paddingBottom: spacing.xxl },
  head: { gap: spacing.md, paddingBottom: spacing.xxs },
  top: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: spacing.md, marginTop: -spacing.xs },
  title: { flex: 1 },
  trouble: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', columnGap: spacing.md },
  invites: { gap: spacing.sm },
}));
