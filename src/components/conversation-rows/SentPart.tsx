import { useContext, type ReactNode } from 'react';
import { View } from 'react-native';
import type { UserRowPart } from '../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ChatImage } from '../pictures/ChatImage';
import { HistoryMediaOnDemand } from '../pictures/history-media-on-demand';
import { HistoryAttachment } from '../pictures/HistoryAttachment';
import { RegisteredChatImage } from '../pictures/RegisteredChatImage';
import { FileName } from '../rich-text/FileName';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { AppLinkedText } from './AppLinkedText';
import { rowTexts as texts } from './texts';

interface SentPartProps {
  readonly part: UserRowPart;
  readonly pale: boolean;
  /** Nothing is on its way any more. */
  readonly isOver?: boolean;
}

/** One piece of what the user has sent: words, a picture, a file. */
export function SentPart({ part, pale, isOver = false }: SentPartProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (part.type === 'text') {
    if (part.text === '') return null;
    return (
      <Text variant="reading" tone={pale ? 'plain' : 'onAccent'}>
        <AppLinkedText text={part.text} />
      </Text>
    );
  }
  if (part.type === 'file') {
    const { name, mime = '', assetId, size } = part.file;
    if (assetId === undefined) return <FileName name={name || texts.file['file-text']} icon="file-text" color="#FFFFFF" />;
    const file = { name: name || texts.file['file-text'], mime, assetId, size };
    return <HistoryAttachment file={file} isPicture={mime.startsWith('image/')} color="#FFFFFF" />;
  }
  if (part.type === 'sent') {
    if (!part.isPicture || isOver)
      return <FileName name={part.name} icon={part.isPicture ? 'image' : 'file-text'} color={pale ? colors.text1 : '#FFFFFF'} />;
    return (
      <Named name={part.name} pale={pale}>
        <View style={[styles.picture, styles.place]}>
          <Spinner />
        </View>
      </Named>
    );
  }
  const { image, uri, name = '' } = part;
  if (image === undefined && !uri.startsWith('data:image/'))
    return <FileName name={name || texts.file.image} icon="image" color="#FFFFFF" />;
  return (
    <Named name={name} pale={pale}>
      {image === undefined ? (
        <ChatImage uri={uri} name={name} style={styles.picture} color="#FFFFFF" />
      ) : (
        <RegisteredChatImage image={image} fit="cover" style={styles.picture} color="#FFFFFF" />
      )}
    </Named>
  );
}

/** A picture with its name below it, unless the name alone stands for it. */
function Named({ name, pale, children }: { readonly name: string; readonly pale: boolean; readonly children: ReactNode }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isQuiet = useContext(HistoryMediaOnDemand);
  return (
    <View style={styles.named}>
      {children}
      {name !== '' && !isQuiet && <FileName name={name} icon="image" color={pale ? colors.text1 : 'rgba(255, 255, 255, 0.85)'} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  named: { gap: 6 },
  picture: { width: 216, maxWidth: '100%', height: 120, borderRadius: radius.md },
  place: { backgroundColor: colors.bgPanel2, alignItems: 'center', justifyContent: 'center' },
}));
