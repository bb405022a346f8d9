import { useState } from 'react';
import { Image, View } from 'react-native';
import { safeAskImageSource } from '../../../features/control-plane/prompts/model/ask/ask-html-document';
import { safeAskSvg } from '../../../features/control-plane/prompts/model/ask/ask-svg';
import { makeStyles } from '../../../theme/make-styles';
import { SvgDocument } from '../../ui/SvgDocument';
import { Text } from '../../ui/Text';
import { dialogTexts as texts } from '../texts';

const Note = ({ children }: { readonly children: string }) => (
  <Text variant="line" tone="faint">
    {children}
  </Text>
);

export function AskImage({ src, alt }: { readonly src: string; readonly alt: string }) {
  const styles = useStyles();
  const [state, setState] = useState<'loading' | 'loaded' | 'error'>('loading');
  const label = alt || texts.image;
  if (!safeAskImageSource(src)) return <Note>{texts.unsafeImage(label)}</Note>;
  return (
    <View style={styles.frame}>
      {state === 'loading' && <Note>{texts.loadingImage}</Note>}
      {state === 'error' ? (
        <Note>{texts.brokenImage(label)}</Note>
      ) : (
        <Image
          source={{ uri: src }}
          alt={alt}
          {...(alt === '' ? {} : { role: 'img', 'aria-label': alt })}
          resizeMode="contain"
          style={[styles.picture, state === 'loading' && styles.unseen]}
          onLoad={() => {
            setState('loaded');
          }}
          onError={() => {
            setState('error');
          }}
        />
      )}
    </View>
  );
}

export function AskSvg({ markup, alt }: { readonly markup: string; readonly alt: string }) {
  const styles = useStyles();
  const label = alt || texts.drawing;
  const broken = <Note>{texts.brokenDrawing(label)}</Note>;
  if (!safeAskSvg(markup)) return broken;
  return (
    <View role="img" aria-label={label} style={styles.frame}>
      <SvgDocument xml={markup} fallback={broken} />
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
  picture: { position: 'absolute', top: 0, left: 0, width: '100%', height: '100%' },
  unseen: { opacity: 0 },
}));
