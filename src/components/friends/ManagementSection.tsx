import { useState } from 'react';
import { View } from 'react-native';
import { fieldsOf, isNumber, isRecord, listOf, textOr, type JsonRecord } from '../../../lib/json';
import { personName } from '../../features/friends/model/person-name';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { usePages } from '../page-work/use-pages';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { Fold } from '../ui/Fold';
import { FriendButton } from '../ui/FriendButton';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { ListEnd } from './ListEnd';
import { ListStart } from './ListStart';
import { useTabStyles } from './tab-styles';
import { useFriendAction } from './use-friend-action';
import { dateAndTime, friendsErrorMessage, mobileFriendText as f } from './words';

/** An invitation is active until something has become of it. */
function stateOf({ revokedAt, claimedBy = '0', expiresAt }: JsonRecord, now: number) {
  if (revokedAt) return 'revoked';
  if (claimedBy !== '0') return 'claimed';
  return isNumber(expiresAt) && expiresAt > now ? 'activeInvite' : 'expired';
}

const kinds = {
  invites: {
    title: 'inviteHistory',
    hint: 'revokeHint',
    list: 'invite.list',
    undo: 'revoke',
    operation: 'invite.revoke',
    idOf: ({ id }: JsonRecord) => textOr(id, ''),
    paramsOf: (id: string) => ({ id }),
    wordsOf: (item: JsonRecord) => f(stateOf(item, clock.wall())),
    canUndo: ({ revokedAt, expiresAt }: JsonRecord) => !revokedAt && isNumber(expiresAt) && expiresAt > clock.wall(),
  },
  blocks: {
    title: 'blockedList',
    hint: 'unblockHint',
    list: 'blocked.list',
    undo: 'unblock',
    operation: 'unblock',
    idOf: ({ peerId }: JsonRecord) => textOr(peerId, ''),
    paramsOf: (peer: string) => ({ peer }),
    wordsOf: ({ peerName, peerOrvoId, peerId }: JsonRecord) =>
      personName(...[peerName, peerOrvoId, peerId].map((name) => textOr(name, ''))),
    canUndo: () => true,
  },
} as const;
type Kind = keyof typeof kinds;

/** What was done once and can be taken back. It is read each time it is unfolded. */
export function ManagementSection({ kind }: { readonly kind: Kind }) {
  const tab = useTabStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const [isOpen, setOpen] = useState(false);
  return (
    <View style={[tab.panel, styles.panel]}>
      <Pressable
        role="button"
        aria-label={f(kinds[kind].title)}
        aria-expanded={isOpen}
        onPress={() => {
          setOpen(!isOpen);
        }}
        style={styles.head}
      >
        <Text variant="label" tone={isOpen ? 'accent' : 'plain'} style={styles.words}>
          {f(kinds[kind].title)}
        </Text>
        <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} size={18} color={colors.text3} />
      </Pressable>
      <Fold open={isOpen}>
        <Entries kind={kind} />
      </Fold>
    </View>
  );
}

const PAGE = 20;

function Entries({ kind }: { readonly kind: Kind }) {
  const styles = useStyles();
  const { hint, list, undo, operation, idOf, paramsOf, wordsOf, canUndo } = kinds[kind];
  const command = useOrvoStore((state) => state.friendCommand);
  const readPage = async (cursor?: unknown) => {
    const { items, nextCursor } = fieldsOf(await command(list, { limit: PAGE, ...(cursor !== undefined && { cursor }) }));
    return { items: listOf(items).filter(isRecord), nextCursor };
  };
  const first = useRead(() => readPage(), true);
  const {
    busy: reading,
    error,
    refresh,
    more,
  } = usePages(first, async (shown) => {
    const next = await readPage(shown.nextCursor);
    const known = new Set(shown.items.map(idOf));
    return { ...next, items: [...shown.items, ...next.items.filter((item) => !known.has(idOf(item)))] };
  });
  const { busy, holdsUp, act } = useFriendAction();
  const items = first.data?.items ?? [];
  return (
    <View style={styles.entries}>
      <View style={styles.row}>
        <Text variant="caption" tone="faint" style={styles.words}>
          {f(hint)}
        </Text>
        <FriendButton title={f('refresh')} busy={reading === 'refresh'} onPress={() => void refresh()} />
      </View>
      <ListStart
        items={items}
        isLoading={first.loading || reading !== null}
        hasFailed={first.error !== null}
        failure={friendsErrorMessage(first.error)}
        none={f('empty')}
      />
      {items.map((item) => (
        <View key={idOf(item)} style={styles.row}>
          <View style={styles.words}>
            <Text numberOfLines={1}>{wordsOf(item)}</Text>
            <Text variant="caption" tone="faint">
              {dateAndTime(item['createdAt'])}
            </Text>
          </View>
          {canUndo(item) && (
            <FriendButton
              title={f(undo)}
              busy={busy === idOf(item)}
              disabled={holdsUp}
              onPress={() => {
                act(idOf(item), { operation, params: paramsOf(idOf(item)), thenRead: first.again });
              }}
            />
          )}
        </View>
      ))}
      <ListEnd isGrowing={reading === 'more'} hasMore={Boolean(first.data?.nextCursor)} moreFailed={error} more={() => void more()} />
    </View>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  panel: { gap: 0, paddingVertical: spacing.xs, paddingRight: spacing.md },
  head: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  entries: { paddingBottom: spacing.sm },
  row: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  words: { flex: 1 },
}));
