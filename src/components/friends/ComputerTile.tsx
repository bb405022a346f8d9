import { StyleSheet, View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { Icon } from '../ui/Icon';

interface ComputerTileProps {
  readonly icon?: 'monitor' | 'cpu';
  /** Of the dot that says how the computer stands. */
  readonly dot: string;
  /** On which it lies. */
  readonly ground?: string;
  readonly size?: number;
}

/** A machine among people: they are round, it is not. */
export function ComputerTile({ icon = 'monitor', dot, ground, size = 42 }: ComputerTileProps) {
  const { colors, radius } = useTheme();
  return (
    <View style={[styles.tile, { width: size, height: size, borderRadius: radius.md, backgroundColor: colors.inputFill }]}>
      <Icon name={icon} size={Math.round(size / 2)} color={colors.text2} />
      <View style={[styles.dot, { backgroundColor: dot, borderColor: ground ?? colors.bgBase }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  tile: { alignItems: 'center', justifyContent: 'center' },
  dot: { position: 'absolute', right: -2, bottom: -2, width: 12, height: 12, borderRadius: 6, borderWidth: 2 },
});
