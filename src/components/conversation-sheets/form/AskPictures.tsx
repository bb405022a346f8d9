import { View } from 'react-native';
import { safeAskImageSource } from '../../../features/control-plane/prompts/model/ask/ask-html-document';
import { makeStyles } from '../../../theme/make-styles';
import { PictureFrame } from '../../rich-text/PictureFrame';
import { SvgDocument } from '../../ui/images/SvgDocument';
import { Text } from '../../ui/Text';
import { dialogTexts as texts } from '../texts';

const Note = ({ children }: { readonly children: string }) => (
  <Text variant="line" tone="faint">
    {children}
  </Text>
);

export const AskImage = ({ src, alt }: { readonly src: string; readonly alt: string }) =>
  safeAskImageSource(src) ? <PictureFrame src={src} alt={alt} /> : <Note>{texts.unsafeImage(alt || texts.image)}</Note>;

export function AskSvg({ markup, alt }: { readonly markup: string; readonly alt: string }) {
  const styles = useStyles();
  const label = alt || texts.drawing;
  return (
    <View role="img" aria-label={label} style={styles.frame}>
      <SvgDocument xml={markup} fallback={<Note>{texts.brokenDrawing(label)}</Note>} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  frame: {
    height: 180,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.sm,
    backgroundColor: colors.bgPanel2,
    overflow: 'hidden',
  },
}));
