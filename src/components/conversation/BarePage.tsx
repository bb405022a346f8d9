import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { IconButton } from '../ui/IconButton';
import { ScreenState } from '../ui/ScreenState';
import { Text } from '../ui/Text';
import { conversationTexts as texts } from './texts';

interface BarePageProps {
  readonly why: string;
  /** What the user had written here. */
  readonly unsent?: string;
  readonly onBack: () => void;
}

/** For a conversation that cannot be shown: why, and the way back. */
export function BarePage({ why, unsent = '', onBack }: BarePageProps) {
  const styles = useStyles();
  const { noticeRoom } = useTheme();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.page, { paddingTop: top + noticeRoom }]}>
      <IconButton icon="arrow-left" label={texts.back} onPress={onBack} />
      <ScreenState kind="empty" icon="message-circle" title={why} />
      {unsent !== '' && (
        <ScrollView style={styles.unsent} contentContainerStyle={styles.words}>
          <Text variant="caption" tone="quiet">
            {texts.unsent}
          </Text>
          <Text variant="reading" selectable>
            {unsent}
          </Text>
        </ScrollView>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, paddingHorizontal: 1, backgroundColor: colors.bgBase },
  unsent: { flex: 1, borderTopWidth: 1, borderTopColor: colors.hairline },
  words: { gap: spacing.sm, padding: spacing.lg },
}));
