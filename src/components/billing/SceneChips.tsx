import { ScrollView } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Chip } from '../ui/Chip';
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
    <Chip
      key={key}
      aria-label={spoken}
      aria-selected={chosen === key}
      onPress={() => {
        onChoose(key);
      }}
      look={chosen === key && styles.chosen}
    >
      <Text variant="label" tone={chosen === key ? 'accent' : 'quiet'}>
        {label}
      </Text>
    </Chip>
  );
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.strip} contentContainerStyle={styles.chips}>
      {chip(null, texts.all, texts.allSpoken)}
      {scenes.map(({ key, label }) => chip(key, label, texts.filter(label)))}
    </ScrollView>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  // Chips run to the edges of the screen.
  strip: { marginHorizontal: -spacing.lg, flexGrow: 0 },
  chips: { paddingHorizontal: spacing.lg, gap: spacing.sm },
  chosen: { borderColor: 'transparent', backgroundColor: colors.accentSoft },
}));
