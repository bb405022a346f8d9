import { ActivityIndicator } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';

export function Spinner({ color, size = 'small' }: { readonly color?: string; readonly size?: 'small' | 'large' }) {
  const { colors } = useTheme();
  return <ActivityIndicator size={size} color={color ?? colors.accentBright} />;
}
