import { View } from 'react-native';
import { harmlessDrawing } from '../../features/control-plane/prompts/model/ask/ask-svg';
import { makeStyles } from '../../theme/make-styles';
import { SvgDocument } from '../ui/images/SvgDocument';
import { Text } from '../ui/Text';
import { pictureTexts as texts } from './texts';

/** A picture that is written as text. Where it is more than a drawing, it can still be kept. */
export function Drawing({ xml }: { readonly xml: string }) {
  const styles = useStyles();
  return (
    <View style={styles.paper}>
      <SvgDocument xml={harmlessDrawing(xml)} fallback={<NotDrawn />} />
    </View>
  );
}

/** Stands where a picture would be that can only be kept. */
export function NotDrawn() {
  const styles = useStyles();
  return (
    <View style={styles.place}>
      <Text variant="caption" tone="faint" style={styles.words}>
        {texts.notDrawn}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  // Most are drawn in black on nothing.
  paper: { width: '100%', height: '100%', backgroundColor: '#FFFFFF' },
  place: { flex: 1, backgroundColor: colors.bgPanel2, alignItems: 'center', justifyContent: 'center', padding: spacing.md },
  words: { textAlign: 'center' },
}));
