import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAppViewPool } from '../../features/app-shell/app-view-pool';
import { makeStyles } from '../../theme/make-styles';
import { shellTexts as texts } from '../shell/texts';
import { ScreenState } from '../ui/ScreenState';
import { TopBar } from '../ui/TopBar';

/** How often the user's own connections failed lately. Still being built. */
export default function OwnFailureHistory() {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const close = useAppViewPool((pool) => pool.close);
  return (
    <View style={[styles.page, { paddingTop: top + 8 }]}>
      <TopBar title={texts.pages.failureHistory} back={{ label: texts.back, onPress: close }} />
      <ScreenState kind="empty" title={texts.later} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, paddingHorizontal: spacing.lg, backgroundColor: colors.bgBase },
}));
