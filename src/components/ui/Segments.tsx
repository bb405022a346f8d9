import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from './Pressable';
import { Text } from './Text';

interface SegmentsProps<Value extends string> {
  /** What is chosen here, for a screen reader. */
  readonly label: string;
  readonly choices: readonly { readonly value: Value; readonly label: string }[];
  readonly chosen: Value;
  readonly onChoose: (value: Value) => void;
}

/** A choice of few words, side by side. */
export function Segments<Value extends string>({ label, choices, chosen, onChoose }: SegmentsProps<Value>) {
  const styles = useStyles();
  return (
    <View role="radiogroup" aria-label={label} style={styles.segments}>
      {choices.map((choice) => (
        <Pressable
          key={choice.value}
          role="radio"
          aria-label={choice.label}
          aria-checked={choice.value === chosen}
          onPress={() => {
            onChoose(choice.value);
          }}
          style={[styles.segment, choice.value === chosen && styles.chosen]}
        >
          <Text variant="label" tone={choice.value === chosen ? 'plain' : 'quiet'}>
            {choice.label}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  segments: { flexDirection: 'row', flexWrap: 'wrap', padding: spacing.xxs, borderRadius: radius.xl, backgroundColor: colors.inputFill },
  segment: {
    flexGrow: 1,
    minHeight: size.touchMin,
    paddingHorizontal: spacing.md,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.lg,
  },
  chosen: { backgroundColor: colors.accentSoft },
}));
