import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { FitText } from './FitText';
import type { HomeStarter } from './home-starters';
import { homeTexts as texts } from './texts';

const SMALLEST = 0.6;

/** An idea to begin with. The arrow points to where a tap puts it. */
export function StarterHero({ starter, onPress }: { readonly starter: HomeStarter; readonly onPress: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={texts.starter(starter.label)} onPress={onPress} style={styles.hero}>
      <FitText style={styles.label} least={SMALLEST}>
        {starter.label}
      </FitText>
      <FitText style={styles.tip} least={SMALLEST}>
        {starter.tip}
      </FitText>
      <View style={styles.arrow}>
        <Icon name="arrow-down" size={18} color={colors.accentBright} />
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, fontSize, radius }) => ({
  hero: { alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.md, paddingHorizontal: 24 },
  label: { fontSize: fontSize.hero, lineHeight: 36, fontWeight: '700', color: colors.text1 },
  tip: { fontSize: fontSize.md, lineHeight: 19, color: colors.text2 },
  arrow: {
    width: 36,
    height: 36,
    marginTop: spacing.sm,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
}));
