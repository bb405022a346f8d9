import type { ReactNode } from 'react';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { useRowStyles } from '../ui/rows/use-row-styles';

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
  const rows = useRowStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={spoken}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [rows.row, styles.row, !first && rows.divided, pressed && rows.pressed, disabled && rows.disabled]}
    >
      <Icon name={icon} size={18} color={colors.text2} />
      {children}
      {trailing !== undefined && <Icon name={trailing} size={18} color={trailing === 'check' ? colors.accentBright : colors.text3} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  row: { minHeight: 48, paddingVertical: spacing.sm },
}));
