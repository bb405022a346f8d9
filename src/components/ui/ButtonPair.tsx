import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Button, type ButtonProps } from './Button';
import { useIsRoomy } from './use-is-roomy';

interface ButtonPairProps {
  readonly other: Omit<ButtonProps, 'kind' | 'size' | 'style'>;
  readonly main: Omit<ButtonProps, 'style'>;
  /** It is what one is here for, and takes two thirds of the line. */
  readonly isMainWider?: boolean;
}

/** Two answers beside each other; with large letters one below the other. */
export function ButtonPair({ other, main, isMainWider = false }: ButtonPairProps) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  return (
    <View style={[styles.pair, isRoomy && styles.line]}>
      <Button kind="secondary" size="large" {...other} style={[styles.answer, isRoomy && styles.part]} />
      <Button {...main} style={[styles.answer, isRoomy && (isMainWider ? styles.wider : styles.part)]} />
    </View>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  pair: { gap: spacing.sm },
  line: { flexDirection: 'row' },
  part: { flex: 1 },
  wider: { flex: 2 },
  // As high and as round as a first button, whatever they answer.
  answer: { minHeight: size.inputPill, borderRadius: size.inputPill / 2 },
}));
