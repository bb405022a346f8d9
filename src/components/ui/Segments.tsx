import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from './Pressable';
import { Text } from './Text';

interface SegmentsProps<Value extends string> {
  /** What is chosen here, for a screen reader. */
  readonly label?: string;
  readonly choices: readonly { readonly value: Value; readonly label: string }[];
  readonly chosen: Value;
  readonly onChoose: (value: Value) => void;
  /** What stands below them changes: equally wide, and never one below the other. */
  readonly tabs?: boolean;
}

/** A choice of few words, side by side. */
export function Segments<Value extends string>({ label, choices, chosen, onChoose, tabs = false }: SegmentsProps<Value>) {
  const styles = useStyles();
  return (
    <View role={tabs ? 'tablist' : 'radiogroup'} aria-label={label} style={[styles.segments, !tabs && styles.wrapping]}>
      {choices.map((choice) => (
        <Pressable
          key={choice.value}
          {...(tabs
            ? { role: 'tab', 'aria-selected': choice.value === chosen }
            : { role: 'radio', 'aria-checked': choice.value === chosen })}
          aria-label={choice.label}
          onPress={() => {
            onChoose(choice.value);
          }}
          style={[styles.segment, tabs && styles.tab, choice.value === chosen && styles.chosen]}
        >
          <Text variant="label" tone={choice.value === chosen ? 'plain' : 'quiet'} inBar={tabs}>
            {choice.label}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  segments: { flexDirection: 'row', padding: spacing.xxs, borderRadius: radius.xl, backgroundColor: colors.inputFill },
  wrapping: { flexWrap: 'wrap', maxWidth: '100%' },
  segment: {
    flexGrow: 1,
    minWidth: size.touchMin,
    minHeight: size.touchMin,
    paddingHorizontal: spacing.md,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.lg,
  },
  tab: { flexBasis: 0, minWidth: 0, paddingHorizontal: 0 },
  chosen: { backgroundColor: colors.accentSoft },
}));
