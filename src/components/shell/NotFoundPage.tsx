import { Link, Stack } from 'expo-router';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { TopBar } from '../ui/TopBar';
import { shellTexts } from './texts';
import { useSafeBack } from './use-safe-back';

const { title, heading, body, link } = shellTexts.notFound;

export function NotFoundPage() {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const back = useSafeBack();
  return (
    <View style={[styles.page, { paddingTop: top + 8 }]}>
      <Stack.Screen options={{ headerShown: false }} />
      <TopBar title={title} back={{ label: shellTexts.back, onPress: back }} />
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
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, fontSize }) => ({
  page: { flex: 1, paddingHorizontal: spacing.lg, backgroundColor: colors.bgBase },
  words: { flex: 1, justifyContent: 'center', gap: spacing.md, paddingHorizontal: spacing.sm },
  heading: { fontSize: 24, lineHeight: 32, fontWeight: '800' },
  body: { fontSize: fontSize.lg, lineHeight: 22 },
  link: { paddingVertical: spacing.md, fontSize: fontSize.lg, fontWeight: '600', color: colors.accentBright },
}));
