import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { holdable } from '../ui/touch/holdable';
import type { RowTaps } from './row-taps';
import { historyTexts } from './texts';

interface RowTargetProps {
  readonly taps: RowTaps;
  readonly tapKey: string;
  readonly spoken: string;
  readonly expanded?: boolean;
  readonly style: StyleProp<ViewStyle>;
  readonly children: ReactNode;
  readonly onPress: () => void;
  readonly onLongPress?: () => void;
}

const HOLD_MS = 400;

/** A row that can be tapped and held; a finger that only passes over it does nothing. */
export function RowTarget({ taps, tapKey, spoken, expanded, style, children, onPress, onLongPress }: RowTargetProps) {
  const styles = useStyles();
  const end = () => {
    taps.endRowTap(tapKey);
  };
  return (
    <Pressable
      {...(onLongPress && holdable(onLongPress, historyTexts.actions))}
      role="button"
      aria-label={spoken}
      {...(expanded === undefined ? {} : { 'aria-expanded': expanded })}
      onTouchStart={(event) => {
        taps.beginRowTap(tapKey, event);
      }}
      onTouchEnd={end}
      onTouchCancel={end}
      onPress={(event) => {
        if (taps.allowRowTap(tapKey, event)) onPress();
      }}
      onLongPress={onLongPress}
      delayLongPress={HOLD_MS}
      style={({ pressed }) => [styles.row, style, pressed && styles.pressed]}
    >
      {children}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  row: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', paddingHorizontal: spacing.lg },
  pressed: { backgroundColor: colors.inputFill },
}));
