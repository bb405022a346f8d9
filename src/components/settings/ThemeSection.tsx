import { LinearGradient } from 'expo-linear-gradient';
import { View } from 'react-native';
import { useThemeContext } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import type { ThemeFamily } from '../../theme/theme-preferences';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { RowGroup } from '../ui/rows/RowGroup';
import { RowIcon } from '../ui/rows/RowIcon';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { Segments } from '../ui/Segments';
import { Text } from '../ui/Text';
import { themeTexts as texts } from './texts';

interface Family {
  readonly value: ThemeFamily;
  readonly label: string;
  readonly open: boolean;
  readonly ground: readonly [string, string];
  readonly accent: readonly [string, string];
}

const families: readonly Family[] = [
  { value: 'charcoal', label: '炭黑', open: true, ground: ['#0D0D13', '#0D0D13'], accent: ['#7C3AED', '#C084FC'] },
  { value: 'aurora', label: '极光紫', open: false, ground: ['#17102A', '#241040'], accent: ['#A855F7', '#E9D5FF'] },
  { value: 'paper', label: '纸白', open: true, ground: ['#F6F6F9', '#F6F6F9'], accent: ['#7C3AED', '#C084FC'] },
  { value: 'morning', label: '晨白', open: false, ground: ['#FBF6EE', '#F3E9D7'], accent: ['#B45309', '#FBBF24'] },
];

const diagonal = { start: { x: 0, y: 0 }, end: { x: 1, y: 1 } } as const;

/** How the app looks. A choice shows at once. */
export function ThemeSection() {
  const styles = useStyles();
  const { prefs, setAppearance, setFamily } = useThemeContext();
  return (
    <>
      <SectionTitle title={texts.section} />
      <RowGroup style={styles.card}>
        <View style={styles.appearance}>
          <RowIcon name="moon" />
          <Text style={styles.grows}>{texts.appearance}</Text>
          <Segments label={texts.appearanceSpoken} choices={texts.appearances} chosen={prefs.appearance} onChoose={setAppearance} />
        </View>
        <View role="radiogroup" aria-label={texts.families} style={styles.families}>
          {families.map((family) => (
            <FamilyCard key={family.value} family={family} chosen={prefs.family === family.value} onChoose={setFamily} />
          ))}
        </View>
      </RowGroup>
      <Text variant="caption" tone="faint">
        {texts.note}
      </Text>
    </>
  );
}

function FamilyCard({
  family: { value, label, open, ground, accent },
  chosen,
  onChoose,
}: {
  readonly family: Family;
  readonly chosen: boolean;
  readonly onChoose: (value: ThemeFamily) => void;
}) {
  const styles = useStyles();
  const { colors } = useThemeContext().theme;
  return (
    <Pressable
      role="radio"
      aria-label={open ? label : texts.reservedSpoken(label)}
      aria-checked={chosen}
      disabled={!open}
      onPress={() => {
        onChoose(value);
      }}
      style={[styles.family, chosen && styles.chosen, !open && styles.reserved]}
    >
      <LinearGradient colors={ground} {...diagonal} style={styles.preview}>
        <LinearGradient colors={accent} {...diagonal} style={styles.swatch} />
      </LinearGradient>
      <View style={styles.name}>
        {chosen && <Icon name="check" size={15} color={colors.accentBright} />}
        <Text variant="label" tone={chosen ? 'accent' : 'plain'}>
          {label}
        </Text>
        {!open && (
          <Text variant="tiny" tone="quiet" style={styles.badge}>
            {texts.reserved}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  card: { gap: spacing.md, padding: spacing.lg },
  // On a narrow screen, or with large text, the choice goes below its name.
  appearance: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.md },
  grows: { flexGrow: 1 },
  families: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm + 2 },
  family: {
    flexBasis: '45%',
    flexGrow: 1,
    gap: spacing.sm,
    padding: spacing.sm,
    borderRadius: radius.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
  },
  chosen: { borderColor: colors.accent },
  reserved: { opacity: 0.5 },
  preview: {
    height: 56,
    alignItems: 'flex-end',
    justifyContent: 'flex-end',
    padding: spacing.sm,
    borderRadius: radius.sm,
    borderWidth: 1,
    borderColor: colors.hairline,
  },
  swatch: { width: 18, height: 18, borderRadius: radius.full },
  name: { minHeight: 24, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.xs, paddingHorizontal: spacing.xs },
  badge: { paddingHorizontal: spacing.sm - 2, borderRadius: radius.full, overflow: 'hidden', backgroundColor: colors.inputFill },
}));
