import { memo, useContext, useEffect, useState } from 'react';
import { View } from 'react-native';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { DeliveryState } from '../../features/control-plane/prompts/model/delivery-state';
import type { UserRow as Row } from '../../features/control-plane/sessions/model/rows/chat-row';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Fold } from '../ui/Fold';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { OwnBubble, SeenOnItsWay } from './OwnBubble';
import { SentPart } from './SentPart';

interface UserRowProps {
  readonly row: Omit<Row, 'deliveryState'> & { readonly deliveryState?: DeliveryState | undefined };
  /** Asks the computer again whether it has the message. */
  readonly onQueryUnknown?: (() => void) | undefined;
  /** Sends it once more. */
  readonly onRetryFailed?: (() => void) | undefined;
  /** The first message of a session that does not exist yet: the ground is pale, the words are not. */
  readonly pale?: boolean;
}

/** What the user has sent, and below it how that fares until the computer shows it. */
export const UserRow = memo(function UserRow({ row, pale = false, ...settle }: UserRowProps) {
  return (
    <OwnBubble ground={pale ? 'pale' : 'full'} caption={<Caption row={row} {...settle} />}>
      {row.parts.map((part, index) => (
        <SentPart key={index} part={part} pale={pale} isOver={row.failed === true || row.unconfirmed === true} />
      ))}
    </OwnBubble>
  );
});

type Fate = DeliveryState | 'unknown' | 'failed' | undefined;

const fateOf = ({ unconfirmed, failed, deliveryState }: UserRowProps['row']): Fate =>
  unconfirmed === true ? 'unknown' : failed === true ? 'failed' : deliveryState;

type Settle = Pick<UserRowProps, 'onQueryUnknown' | 'onRetryFailed'>;

/** Closes when there is nothing more to say. */
function Caption({ row, ...settle }: Pick<UserRowProps, 'row'> & Settle) {
  const styles = useStyles();
  const fate = fateOf(row);
  const wasSeen = useContext(SeenOnItsWay);
  const [isLeaving, setLeaving] = useState(wasSeen && fate === undefined);
  const [last, setLast] = useState(fate);
  useEffect(() => {
    if (!isLeaving) return undefined;
    return clock.schedule(() => {
      setLeaving(false);
    }, 0);
  }, [isLeaving]);
  if (fate !== undefined && fate !== last) setLast(fate);
  if (last === undefined && !wasSeen) return null;
  return (
    <Fold open={isLeaving || fate !== undefined} ms={200} style={styles.fold}>
      {last === undefined ? <View style={styles.caption} /> : <FateLine fate={last} {...settle} />}
    </Fold>
  );
}

function FateLine({ fate, onQueryUnknown, onRetryFailed }: { readonly fate: NonNullable<Fate> } & Settle) {
  const styles = useStyles();
  const { ink } = useTheme();
  const { outbox, deliveryActions } = deviceCopy();
  if (fate === 'failed') {
    return (
      <View style={styles.caption}>
        <Icon name="alert-circle" size={12} color={ink.unsent} />
        <Text variant="tiny" style={styles.unsent}>{`${outbox.failed} · `}</Text>
        <Pressable role="button" disabled={onRetryFailed === undefined} onPress={onRetryFailed} style={[styles.action, styles.close]}>
          <Text variant="tiny" style={styles.unsent}>
            {deliveryActions.retry}
          </Text>
        </Pressable>
      </View>
    );
  }
  return (
    <View style={styles.caption}>
      {fate === 'unknown' && <Icon name="clock" size={12} color={ink.waiting} />}
      <Text variant="tiny" style={styles.waiting}>
        {outbox[fate]}
      </Text>
      {fate === 'unknown' && onQueryUnknown !== undefined && (
        <Pressable role="button" onPress={onQueryUnknown} style={styles.action}>
          <Text variant="tiny" style={[styles.waiting, styles.underlined]}>
            {deliveryActions.query}
          </Text>
        </Pressable>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ ink, size, spacing }) => ({
  fold: { alignItems: 'flex-end' },
  caption: { minHeight: 20 + spacing.xs, paddingTop: spacing.xs, flexDirection: 'row', alignItems: 'center', gap: 5, paddingRight: 2 },
  waiting: { color: ink.waiting },
  unsent: { color: ink.unsent },
  underlined: { textDecorationLine: 'underline' },
  // Drawn as one word, as easy to hit as a button.
  action: { height: size.touchMin, marginVertical: -12, marginRight: -spacing.sm, paddingHorizontal: spacing.sm, justifyContent: 'center' },
  close: { marginLeft: -5, paddingLeft: 0 },
}));
