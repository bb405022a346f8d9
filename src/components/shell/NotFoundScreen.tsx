import { Link, Stack } from 'expo-router';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { useSafeBack } from './back/use-safe-back';
import { shellTexts } from './texts';
import { TitledPage } from './TitledPage';

const { title, heading, body, link } = shellTexts.notFound;

export function NotFoundScreen() {
  const styles = useStyles();
  return (
    <TitledPage title={title} onBack={useSafeBack()}>
      <Stack.Screen options={{ headerShown: false }} />
      <View style={styles.words}>
        <Text role="heading" style={styles.heading}>
          {heading}
        </Text>
        <Text tone="quiet" style={styles.body}>
          {body}
        </Text>
        <Link href="/" dismissTo style={styles.link}>
          {link}
        </Link>
      </View>
    </TitledPage>
  );
}

const useStyles = makeStyles(({ colors, spacing, fontSize }) => ({
  words: { flex: 1, justifyContent: 'center', gap: spacing.md, paddingHorizontal: spacing.sm },
  heading: { fontSize: 24, lineHeight: 32, fontWeight: '800' },
  body: { fontSize: fontSize.lg, lineHeight: 22 },
  link: { paddingVertical: spacing.md, fontSize: fontSize.lg, fontWeight: '600', color: colors.accentBright },
}));
