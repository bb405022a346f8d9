import { ScrollView, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import type { Scene } from './statement-view';
import { statementTexts as texts } from './texts';

interface SceneChipsProps {
  readonly scenes: readonly Scene[];
  readonly chosen: string | null;
  readonly onChoose: (key: string | null) => void;
}

/** What to see of the statement: all of it, or one kind. */
export function SceneChips({ scenes, chosen, onChoose }: SceneChipsProps) {
  const styles = useStyles();
  const chip = (key: string | null, label: string, spoken: string) => (
    <Pressable
      key={key}
      role="button"
      aria-label={spoken}
      aria-pressed={chosen === key}
      onPress={() => {
        onChoose(key);
      }}
      style={styles.target}
    >
      <View style={[styles.chip, chosen === key && styles.chosen]}>
        <Text variant="label" tone={chosen === key ? 'accent' : 'quiet'}>
          {label}
        </Text>
      </View>
    </Pressable>
  );
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.strip} contentContainerStyle={styles.chips}>
      {chip(null, texts.all, texts.allSpoken)}
      {scenes.map(({ key, label }) => chip(key, label, texts.filter(label)))}
    </ScrollView>
  );
}

const useStyles = makeStyles(({ panel, colors, spacing, radius, size }) => ({
  // Chips run to the edges of the screen.
  strip: { marginHorizontal: -spacing.lg, flexGrow: 0 },
  chips: { paddingHorizontal: spacing.lg, gap: spacing.sm },
  target: { minHeight: size.touchMin, justifyContent: 'center' },
  chip: { ...panel, minHeight: 36, justifyContent: 'center', paddingHorizontal: spacing.md, borderRadius: radius.full },
  chosen: { borderColor: 'transparent', backgroundColor: colors.accentSoft },
}));
