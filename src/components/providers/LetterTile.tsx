import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';

interface LetterTileProps {
  readonly name: string;
  /** Beside a word that does not name it. */
  readonly small?: boolean;
}

/** Stands for a company by the first letter of its name. */
export function LetterTile({ name, small = false }: LetterTileProps) {
  const styles = useStyles();
  const [letter] = Array.from(name.trim().toUpperCase());
  return (
    <View aria-hidden style={[styles.tile, small && styles.small]}>
      <Text variant="label" tone="quiet" allowFontScaling={false} style={[styles.letter, small && styles.smallLetter]}>
        {letter}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  tile: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.sm,
    backgroundColor: colors.inputFill,
  },
  small: { width: 22, height: 22, borderRadius: 7 },
  letter: { fontSize: 15, lineHeight: 20, fontWeight: '700' },
  smallLetter: { fontSize: 11, lineHeight: 15 },
}));
