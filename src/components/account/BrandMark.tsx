import { LinearGradient } from 'expo-linear-gradient';
import { useTheme } from '../../theme/AppThemeProvider';
import { Circle, Path, Svg } from '../ui/images/svg';

/** The app's logo: a ring with its companion on the way round. */
export function BrandMark({ size }: { readonly size: number }) {
  const { ctaGradient } = useTheme();
  return (
    <LinearGradient
      aria-hidden
      colors={ctaGradient}
      start={{ x: 0, y: 0 }}
      end={{ x: 1, y: 1 }}
      style={{ width: size, height: size, borderRadius: size * 0.28 }}
    >
      <Svg width={size} height={size} viewBox="0 0 72 72">
        <Path d="M52.9 33.9A17 17 0 1 1 38.1 19.1" fill="none" stroke="#FFFFFF" strokeWidth="6.5" strokeLinecap="round" />
        <Circle cx="48" cy="24" r="4" fill="#FFFFFF" />
      </Svg>
    </LinearGradient>
  );
}
