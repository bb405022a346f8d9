import type { ReactNode } from 'react';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';

interface PlaceRowProps {
  readonly icon: IconName;
  readonly spoken: string;
  readonly disabled: boolean;
  readonly first?: boolean;
  readonly trailing?: IconName | undefined;
  /** What it is called. */
  readonly children: ReactNode;
  readonly onPress: () => void;
}

/** A directory that one can go to. */
export function PlaceRow({ icon, spoken, disabled, first = false, trailing, children, onPress }: PlaceRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={spoken}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.row, !first && styles.divided, pressed && styles.pressed, disabled && styles.resting]}
    >
      <Icon name={icon} size={18} color={colors.text2} />
      {children}
      {trailing !== undefined && <Icon name={trailing} size={18} color={trailing === 'check' ? colors.accentBright : colors.text3} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  pressed: { backgroundColor: colors.inputFill },
  resting: { opacity: 0.5 },
}));
