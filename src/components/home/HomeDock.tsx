import { LinearGradient } from 'expo-linear-gradient';
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useIsRoomy } from '../ui/use-is-roomy';

interface HomeDockProps {
  readonly chips: ReactNode;
  readonly keyboard: { readonly open: boolean; readonly height: number };
  readonly children: ReactNode;
}

/** Floats over the page, right above the keyboard when there is one. However high it grows, nothing behind it moves. */
export function HomeDock({ chips, keyboard, children }: HomeDockProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const isRoomy = useIsRoomy();
  return (
    <View style={[styles.dock, { bottom: keyboard.height }]}>
      <LinearGradient colors={[`${colors.bgBase}00`, colors.bgBase]} style={styles.fade} />
      <View style={[styles.ground, { paddingBottom: keyboard.open ? 0 : bottom + 16 }]}>
        <View style={isRoomy ? styles.row : styles.column}>{chips}</View>
        {children}
      </View>
      {keyboard.height > 0 && <View style={[styles.gap, { height: keyboard.height, bottom: -keyboard.height }]} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  dock: { position: 'absolute', left: 0, right: 0, pointerEvents: 'box-none' },
  fade: { height: 14, pointerEvents: 'none' },
  ground: { gap: 6, paddingHorizontal: spacing.lg, backgroundColor: colors.bgBase },
  column: { gap: spacing.xs },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  // Nothing shows through between the composer and the keyboard.
  gap: { position: 'absolute', left: 0, right: 0, backgroundColor: colors.bgBase },
}));
