import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { Text } from './Text';

interface InitialDiscProps {
  readonly name: string | undefined;
  readonly size: number;
  /** Default: a circle. */
  readonly radius?: number;
}

/** Stands for somebody without a picture. */
export function InitialDisc({ name = '', size, radius = size / 2 }: InitialDiscProps) {
  const { ctaGradient } = useTheme();
  const [initial = 'O'] = Array.from(name.trim().toUpperCase());
  const fontSize = Math.round(size * 0.42);
  return (
    <LinearGradient
      colors={ctaGradient}
      start={{ x: 0, y: 0 }}
      end={{ x: 1, y: 1 }}
      style={[styles.disc, { width: size, height: size, borderRadius: radius }]}
    >
      <Text
        tone="onAccent"
        aria-hidden
        allowFontScaling={false}
        style={[styles.initial, { fontSize, lineHeight: Math.round(fontSize * 1.3) }]}
      >
        {initial}
      </Text>
    </LinearGradient>
  );
}

const styles = StyleSheet.create({
  disc: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  initial: { fontWeight: '700' },
});
