import { router } from 'expo-router';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useSafeBack } from '../shell/back/use-safe-back';
import { TitledPage } from '../shell/TitledPage';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import { hubTexts as texts } from './texts';
import { mobileFriendText } from './words';

/** In the place of everything between people, also when a login runs out while one looks at it. */
export function SignedOut() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <TitledPage centred title={mobileFriendText('title')} onBack={useSafeBack()}>
      <View style={styles.guide}>
        <View style={styles.bell}>
          <Icon name="bell" size={26} color={colors.accentBright} />
        </View>
        <Text tone="quiet" style={styles.words}>
          {texts.signedOut}
        </Text>
        <Button
          label={texts.signIn}
          onPress={() => {
            router.dismissTo('/');
          }}
          style={styles.signIn}
        />
      </View>
    </TitledPage>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  guide: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.lg },
  bell: { width: 64, height: 64, borderRadius: 32, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.accentSoft },
  words: { textAlign: 'center' },
  signIn: { minWidth: 200, marginTop: spacing.md },
}));
