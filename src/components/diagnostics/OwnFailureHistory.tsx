import { View } from 'react-native';
import { useAppViewPool } from '../../features/app-shell/app-view-pool';
import { useBackButton } from '../../platform/back-button';
import { makeStyles } from '../../theme/make-styles';
import { shellTexts as texts } from '../shell/texts';
import { TitledPage } from '../shell/TitledPage';
import { ScreenState } from '../ui/ScreenState';

/** How often the user's own connections failed lately. Still being built. */
export default function OwnFailureHistory() {
  const styles = useStyles();
  const close = useAppViewPool((pool) => pool.close);
  useBackButton(close);
  return (
    <View style={styles.above}>
      <TitledPage title={texts.pages.failureHistory} onBack={close}>
        <ScreenState kind="empty" title={texts.later} />
      </TitledPage>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  above: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 },
}));
