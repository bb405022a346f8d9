import { Stack } from 'expo-router';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { ScreenState } from '../ui/ScreenState';
import { TopBar } from '../ui/TopBar';
import { shellTexts as texts } from './texts';
import { useSafeBack } from './use-safe-back';

/** Holds the place of a page that is still being built. */
export function LaterPage({ title }: { readonly title: string }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const back = useSafeBack();
  return (
    <View style={[styles.page, { paddingTop: top + 8 }]}>
      <Stack.Screen options={{ headerShown: false }} />
      <TopBar title={title} back={{ label: texts.back, onPress: back }} />
      <ScreenState kind="empty" title={texts.later} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, paddingHorizontal: spacing.lg, backgroundColor: colors.bgBase },
}));
