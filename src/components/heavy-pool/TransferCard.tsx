import { View } from 'react-native';
import { isInPool, isResult } from '../../../shared/heavy-pool/transfer';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { HeavyRow } from '../../features/heavy-pool/pool';
import { makeStyles } from '../../theme/make-styles';
import { CodeText } from '../ui/CodeText';
import { Pressable } from '../ui/Pressable';
import { RowGroup } from '../ui/rows/RowGroup';
import { Text } from '../ui/Text';
import { localTime, mib, statusText } from './amounts';
import { CardButton } from './CardButton';
import { GlidingTrack } from './GlidingTrack';

export type RowAction = 'resume' | 'delete' | 'play' | 'share';

interface TransferCardProps {
  readonly row: HeavyRow;
  /** What runs for this one. */
  readonly busy: RowAction | null;
  /** Something runs for any of them. */
  readonly disabled: boolean;
  readonly onAction: (action: RowAction, row: HeavyRow) => void;
}

export function TransferCard({ row, busy, disabled, onAction }: TransferCardProps) {
  const styles = useStyles();
  const { heavy } = deviceCopy();
  const { name, size, state, upload, expiresAt } = row;
  const status = upload?.status ?? state;
  const isHere = isInPool(row);
  const done = upload?.uploadedBytes ?? (row.receivedBytes || (state === 'complete' ? size : 0));
  const isUnderWay = isHere && state !== 'complete';
  const canResume = status === 'paused' || status === 'cancelling';
  const canPlay = isResult(row);

  const button = (action: RowAction, label: string, more: Partial<Parameters<typeof CardButton>[0]> = {}) => (
    <CardButton
      label={label}
      spoken={`${label}，${name}`}
      busy={busy === action}
      disabled={disabled}
      onPress={() => {
        onAction(action, row);
      }}
      {...more}
    />
  );
  const removal = isHere && button('delete', state === 'complete' ? heavy.remove : heavy.cancel, { tone: 'danger' });
  const expiry = isHere && expiresAt !== undefined && (
    <Text variant="caption" tone="faint" style={[styles.digits, styles.grows]}>
      {heavy.expires} {localTime(expiresAt)}
    </Text>
  );
  return (
    <RowGroup style={[styles.card, !isHere && styles.plain]}>
      <Pressable
        accessible={false}
        focusable={false}
        disabled={!canPlay || disabled}
        onLongPress={() => {
          onAction('share', row);
        }}
      >
        <CodeText variant="reading" numberOfLines={1} style={styles.name}>
          {name}
        </CodeText>
      </Pressable>
      <Text variant="caption" tone={isHere ? 'quiet' : 'faint'} style={styles.digits}>
        {`${statusText(status)} · ${mib(done)} / ${mib(size)}`}
      </Text>
      {isUnderWay && <GlidingTrack share={size === 0 ? 0 : done / size} />}
      {canResume || canPlay ? (
        <>
          {expiry}
          <View style={styles.buttons}>
            {canResume && button('resume', status === 'cancelling' ? heavy.resumeCancel : heavy.resume, { tone: 'accent' })}
            {canPlay && button('play', heavy.play, { icon: 'play' })}
            {canPlay && button('share', heavy.share)}
            <View style={styles.grows} />
            {removal}
          </View>
        </>
      ) : (
        isHere && (
          <View style={styles.line}>
            {expiry || <View style={styles.grows} />}
            {removal}
          </View>
        )
      )}
    </RowGroup>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  card: { gap: spacing.xs, paddingHorizontal: spacing.lg, paddingTop: 14, paddingBottom: spacing.xs },
  plain: { paddingBottom: 14 },
  name: { fontWeight: '600' },
  digits: { fontVariant: ['tabular-nums'] },
  grows: { flexGrow: 1, flexShrink: 1 },
  // The button's touch area reaches into the line above.
  line: { flexDirection: 'row', alignItems: 'center', marginTop: -spacing.xs },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.sm, marginTop: 2 },
}));
