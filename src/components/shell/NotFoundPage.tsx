import { Link, Stack } from 'expo-router';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { shellTexts } from './texts';

const texts = shellTexts.notFound;

export function NotFoundPage() {
  const styles = useStyles();
  return (
    <View style={styles.page}>
      <Stack.Screen options={{ title: texts.title }} />
      <Text role="heading" style={styles.heading}>
        {texts.heading}
      </Text>
      <Text tone="quiet" style={styles.body}>
        {texts.body}
      </Text>
      <Link href="/" dismissTo style={styles.link}>
        {texts.link}
      </Link>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, fontSize }) => ({
  page: { flex: 1, justifyContent: 'center', gap: spacing.md, padding: spacing.xxl, backgroundColor: colors.bgBase },
  heading: { fontSize: 24, lineHeight: 32, fontWeight: '800' },
  body: { fontSize: fontSize.lg, lineHeight: 22 },
  link: { paddingVertical: spacing.md, fontSize: fontSize.lg, fontWeight: '600', color: colors.accentBright },
}));
