import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { IconButton } from '../ui/IconButton';
import { conversationTexts as texts } from './texts';

/** For a conversation that cannot be shown: the way back, while the notice above says why. */
export function BarePage({ onBack }: { readonly onBack: () => void }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.page, { paddingTop: top + 32 }]}>
      <IconButton icon="arrow-left" label={texts.back} onPress={onBack} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({ page: { flex: 1, paddingHorizontal: 1, backgroundColor: colors.bgBase } }));
