import { useContext } from 'react';
import { View, type StyleProp, type ViewStyle } from 'react-native';
import type { RegisteredImage } from '../../features/control-plane/sessions/model/projection/session-records';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { ChatImage } from './ChatImage';
import { HistoryMediaOnDemand } from './history-media-on-demand';
import { HistoryAttachment } from './HistoryAttachment';
import { pictureTexts as texts } from './texts';
import { useAddress } from './use-address';

interface RegisteredChatImageProps {
  readonly image: RegisteredImage;
  /** What the text calls it. */
  readonly alt?: string | undefined;
  readonly style?: StyleProp<ViewStyle>;
  /** Default: all of it shows. */
  readonly fit?: 'cover' | 'contain';
  /** Of its name, while it waits for a tap. */
  readonly color?: string;
}

/** A picture that the computer holds. Its place is the same from the start, whatever becomes of it. */
export function RegisteredChatImage({ image, alt = '', style, fit = 'contain', color }: RegisteredChatImageProps) {
  const styles = useStyles();
  const isQuiet = useContext(HistoryMediaOnDemand);
  const { name, mime, assetId } = image;
  const { found, hasFailed, onError, retry } = useAddress(image, !isQuiet);
  if (isQuiet) return <HistoryAttachment file={image} isPicture color={color} />;
  const place = [styles.place, style];
  if (hasFailed)
    return (
      <Pressable role="button" onPress={retry} style={[place, styles.empty]}>
        <Text variant="caption" tone="faint" style={styles.words}>
          {texts.failed}
        </Text>
      </Pressable>
    );
  if (found === null)
    return (
      <View style={[place, styles.empty]}>
        <Spinner />
      </View>
    );
  return <ChatImage {...found} name={alt || name} mime={mime} assetId={assetId} fit={fit} style={place} onError={onError} />;
}

const useStyles = makeStyles(({ colors, radius, spacing }) => ({
  place: { width: 250, maxWidth: '100%', height: 180, borderRadius: radius.sm, backgroundColor: colors.bgPanel2 },
  empty: { alignItems: 'center', justifyContent: 'center', padding: spacing.sm },
  words: { textAlign: 'center' },
}));
