import { View } from 'react-native';
import { reloadApp } from '../../platform/reload';
import { makeStyles } from '../../theme/make-styles';
import { ScreenState } from '../ui/ScreenState';
import { shellTexts } from './texts';

const { title, details, reload } = shellTexts.startFailure;

/** Stands alone: nothing of the core can be asked, not even for the user's theme. */
export function StartFailure() {
  return (
    <View style={useStyles().page}>
      <ScreenState kind="error" title={title} details={details} action={{ label: reload, onPress: reloadApp }} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({ page: { flex: 1, backgroundColor: colors.bgBase } }));
