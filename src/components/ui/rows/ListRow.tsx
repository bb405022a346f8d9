import type { ReactElement, ReactNode } from 'react';
import { useWindowDimensions, View } from 'react-native';
import { makeStyles } from '../../../theme/make-styles';
import type { IconName } from '../icon-shapes';
import { Pressable } from '../Pressable';
import { Text } from '../Text';
import { RowIcon } from './RowIcon';
import { useRowStyles } from './use-row-styles';

export interface ListRowProps {
  /** Its sign, or what stands for one. */
  readonly icon?: IconName | ReactElement;
  readonly title: string;
  readonly subtitle?: string;
  /** What a screen reader says of the row as a button. Default: the title. */
  readonly spoken?: string;
  /** At the row's end. */
  readonly right?: ReactNode;
  readonly onPress?: () => void;
  readonly disabled?: boolean;
  /** The first row of a group has no line above it. */
  readonly first?: boolean;
}

/** In a narrower window the words need the room of the icon. */
const LEAST_WIDTH = 240;

/** Enough for names even in large letters. An endless one that somebody else has made up must not push the rows below out of reach. */
const MOST_LINES = 4;

/** One line of a list: what it is, what it says now, and where it leads. Without `onPress` it only shows. */
export function ListRow({ icon, title, subtitle, spoken = title, right, onPress, disabled = false, first = false }: ListRowProps) {
  const styles = useStyles();
  const rows = useRowStyles();
  const active = onPress !== undefined && !disabled;
  const hasSign = useWindowDimensions().width >= LEAST_WIDTH || right === undefined;
  const content = (
    <>
      {hasSign && (typeof icon === 'string' ? <RowIcon name={icon} /> : icon)}
      <View style={styles.body}>
        <Text numberOfLines={MOST_LINES} style={styles.title}>
          {title}
        </Text>
        {subtitle !== undefined && subtitle !== '' && (
          <Text variant="caption" tone="quiet" numberOfLines={2 * MOST_LINES}>
            {subtitle}
          </Text>
        )}
      </View>
      {right}
    </>
  );
  const look = [rows.row, !first && rows.divided, disabled && rows.disabled];
  if (onPress === undefined) {
    return (
      <View accessible={right === undefined} style={look}>
        {content}
      </View>
    );
  }
  return (
    <Pressable
      role="button"
      aria-label={spoken}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [look, pressed && active && rows.pressed]}
    >
      {content}
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  body: { flex: 1, minWidth: 0, gap: spacing.xxs },
  title: { fontWeight: '500' },
}));
