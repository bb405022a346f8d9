import { useState } from 'react';
import { View } from 'react-native';
import { textOr } from '../../../lib/json';
import type { FriendRequest } from '../../features/control-plane/storage/model/display-payloads';
import { personName } from '../../features/friends/model/person-name';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { FriendButton } from '../ui/FriendButton';
import { Text } from '../ui/Text';
import { requestList } from './friend-lists';
import { FriendChoice } from './FriendChoice';
import { ListEnd } from './ListEnd';
import { ListStart } from './ListStart';
import { useFriendAction } from './use-friend-action';
import { useFriendList } from './use-friend-list';
import { dateAndTime, mobileFriendText as f } from './words';

const directions = ['incoming', 'outgoing'] as const;
type Direction = (typeof directions)[number];
type Answer = 'accept' | 'decline' | 'withdraw';

const answers: Readonly<Record<Direction, readonly Answer[]>> = { incoming: ['decline', 'accept'], outgoing: ['withdraw'] };

/** Who asks to be a friend, and whom the user has asked. */
export function FriendRequests({ onAccepted }: { readonly onAccepted?: () => void }) {
  const styles = useStyles();
  const [direction, setDirection] = useState<Direction>('incoming');
  const list = useFriendList(requestList, direction, useFocusedForeground());
  const { busy, holdsUp, act } = useFriendAction();
  const respond = (request: FriendRequest, answer: Answer) => {
    act(`${request.id} ${answer}`, {
      operation: `requests.${answer}`,
      params: { id: request.id },
      thenRead: list.again,
      done() {
        if (answer === 'accept') onAccepted?.();
      },
    });
  };
  return (
    <View style={styles.panel}>
      <View style={styles.head}>
        <Text variant="title" role="heading" style={styles.title}>
          {f('requests')}
        </Text>
        <View style={styles.buttons}>
          <FriendChoice names={directions} chosen={direction} disabled={holdsUp} onChoose={setDirection} />
          <FriendButton title={f('refresh')} busy={list.isRefreshing} onPress={list.refresh} />
        </View>
      </View>
      <ListStart {...list} none={f('noRequests')} />
      {list.items.map((request) => (
        <RequestRow key={request.id} request={request} direction={direction} busy={busy} holdsUp={holdsUp} onAnswer={respond} />
      ))}
      <ListEnd {...list} />
    </View>
  );
}

interface RequestRowProps {
  readonly request: FriendRequest;
  readonly direction: Direction;
  readonly busy: string | null;
  readonly holdsUp: boolean;
  readonly onAnswer: (request: FriendRequest, answer: Answer) => void;
}

function RequestRow({ request, direction, busy, holdsUp, onAnswer }: RequestRowProps) {
  const styles = useStyles();
  const side = direction === 'incoming' ? 'requester' : 'recipient';
  const [id, orvoId] = [request[`${side}Id`], personName(textOr(request[`${side}OrvoId`], ''))];
  const name = personName(textOr(request[`${side}Name`], ''), orvoId, id);
  const isOpen = request.status === 'pending' && request.expiresAt > clock.wall();
  return (
    <View style={styles.row}>
      <View style={styles.words}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <Text variant="caption" tone="quiet" numberOfLines={1}>
          {orvoId === '' ? id : `${orvoId} · ${id}`}
        </Text>
        <Text variant="caption" tone="faint">
          {f(request.status)} · {dateAndTime(request.createdAt)}
        </Text>
      </View>
      {isOpen && (
        <View style={styles.buttons}>
          {answers[direction].map((answer) => (
            <FriendButton
              key={answer}
              title={f(answer)}
              lit={answer === 'accept'}
              busy={busy === `${request.id} ${answer}`}
              disabled={holdsUp}
              onPress={() => {
                onAnswer(request, answer);
              }}
            />
          ))}
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ panel, spacing, size }) => ({
  panel: {
    ...panel,
    gap: spacing.sm,
    paddingTop: spacing.xs,
    paddingBottom: spacing.md,
    paddingLeft: spacing.lg,
    paddingRight: spacing.md,
  },
  head: { minHeight: size.touchMin, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.sm },
  title: { flexGrow: 1, paddingVertical: spacing.sm },
  buttons: { flexShrink: 1, flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.sm },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.md },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 140 },
  name: { fontWeight: '600' },
}));
