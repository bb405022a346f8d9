import { useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Picture } from '../ui/images/Picture';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { pictureTexts as texts } from './texts';

interface PictureFrameProps {
  /** A picture as data, or a whole address on the web. */
  readonly src: string;
  readonly alt: string;
  /** What shows it in place of a plain picture, once it may be asked for. */
  readonly children?: ReactNode;
}

/**
 * A picture that an assistant has chosen. Its address could carry away what the assistant has read, and asking for it is enough:
 * only the user's tap does that. What came along as data shows at once.
 */
export function PictureFrame({ src, alt, children }: PictureFrameProps) {
  const styles = useStyles();
  const [asked, setAsked] = useState<string | null>(null);
  const [settled, setSettled] = useState<{ readonly src: string; readonly shown: boolean } | null>(null);
  if (!src.startsWith('data:') && asked !== src) {
    const show = texts.show(new URL(src).host);
    return (
      <View style={styles.frame}>
        {alt !== '' && (
          <Text variant="line" tone="faint" numberOfLines={2} style={styles.words}>
            {alt}
          </Text>
        )}
        <Pressable
          role="button"
          aria-label={show}
          onPress={() => {
            setAsked(src);
          }}
          style={styles.button}
        >
          {/* Whole, however long: who gets the request stands at the end. */}
          <Text variant="label" tone="accent" style={styles.words}>
            {show}
          </Text>
        </Pressable>
      </View>
    );
  }
  if (children !== undefined) return children;
  const state = settled?.src === src ? settled : null;
  return (
    <View style={styles.frame}>
      {state?.shown !== true && (
        <Text variant="line" tone="faint" aria-live="polite" style={styles.words}>
          {state === null ? texts.loading : texts.broken(alt || texts.picture)}
        </Text>
      )}
      {state?.shown !== false && (
        <Picture
          uri={src}
          isChosen
          alt={alt}
          {...(alt === '' ? {} : { role: 'img', 'aria-label': alt })}
          resizeMode="contain"
          style={[StyleSheet.absoluteFill, state === null && styles.unseen]}
          onLoad={() => {
            setSettled({ src, shown: true });
          }}
          onError={() => {
            setSettled({ src, shown: false });
          }}
        />
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  frame: {
    minHeight: 180,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.sm,
    borderRadius: radius.sm,
    backgroundColor: colors.bgPanel2,
    overflow: 'hidden',
  },
  words: { textAlign: 'center' },
  button: { alignSelf: 'stretch', minHeight: size.touchMin, justifyContent: 'center' },
  unseen: { opacity: 0 },
}));
