import { ActivityIndicator } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';

interface SpinnerProps {
  readonly color?: string;
  /** A number where it stands for an icon: as large as that, so that nothing beside it moves. */
  readonly size?: 'small' | 'large' | number;
}

export function Spinner({ color, size = 'small' }: SpinnerProps) {
  const { colors } = useTheme();
  return <ActivityIndicator size={size} color={color ?? colors.accentBright} />;
}
