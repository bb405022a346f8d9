import type { ReactNode } from 'react';
import { View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../../theme/make-styles';

interface CardProps {
  readonly label: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/** What belongs together, on a panel of its own. */
export function Card({ label, style, children }: CardProps) {
  const styles = useStyles();
  return (
    <View role="group" aria-label={label} style={[styles.card, style]}>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ panel, spacing }) => ({
  card: { ...panel, gap: spacing.lg, padding: spacing.lg },
}));
