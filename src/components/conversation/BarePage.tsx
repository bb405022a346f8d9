import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { IconButton } from '../ui/IconButton';
import { ScreenState } from '../ui/ScreenState';
import { conversationTexts as texts } from './texts';

interface BarePageProps {
  readonly why: string;
  readonly onBack: () => void;
}

/** For a conversation that cannot be shown: why, and the way back. */
export function BarePage({ why, onBack }: BarePageProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.page, { paddingTop: top + 32 }]}>
      <IconButton icon="arrow-left" label={texts.back} onPress={onBack} />
      <ScreenState kind="empty" icon="message-circle" title={why} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({ page: { flex: 1, paddingHorizontal: 1, backgroundColor: colors.bgBase } }));
