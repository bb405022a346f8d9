import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import type { SignInMode } from './sign-in-rules';
import { signInTexts } from './texts';

const modes = Object.keys(signInTexts.modes) as SignInMode[];

export function ModeTabs({ mode, onChange }: { readonly mode: SignInMode; readonly onChange: (mode: SignInMode) => void }) {
  const styles = useStyles();
  return (
    <View role="tablist" style={styles.tabs}>
      {modes.map((name) => (
        <Pressable
          key={name}
          role="tab"
          aria-label={signInTexts.modes[name]}
          aria-selected={name === mode}
          onPress={() => {
            onChange(name);
          }}
          style={[styles.tab, name === mode && styles.selected]}
        >
          <Text variant="label" tone={name === mode ? 'plain' : 'quiet'} maxFontSizeMultiplier={1.5}>
            {signInTexts.modes[name]}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  tabs: { flexDirection: 'row', padding: spacing.xxs, borderRadius: radius.xl, backgroundColor: colors.inputFill },
  tab: { flex: 1, minHeight: size.touchMin, alignItems: 'center', justifyContent: 'center', borderRadius: radius.lg },
  selected: { backgroundColor: colors.accentSoft },
}));
