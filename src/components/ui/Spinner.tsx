import { ActivityIndicator } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { Late } from './motion/Late';

interface SpinnerProps {
  readonly color?: string;
  /** A number where it stands for an icon: as large as that, so that nothing beside it moves. */
  readonly size?: 'small' | 'large' | number;
}

/** A large one stands for a page that is not there yet: mostly it is there at once. */
export function Spinner({ color, size = 'small' }: SpinnerProps) {
  const { colors } = useTheme();
  const sign = <ActivityIndicator size={size} color={color ?? colors.accentBright} />;
  return size === 'large' ? <Late>{sign}</Late> : sign;
}
