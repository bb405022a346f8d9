import { View } from 'react-native';
import type { UserRowPart } from '../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ComputerPicture } from '../pictures/ComputerPicture';
import { OriginalFile } from '../pictures/OriginalFile';
import { Picture } from '../pictures/Picture';
import { FileName } from '../rich-text/FileName';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { MentionedText } from './MentionedText';
import { rowTexts as texts } from './texts';

/** Of a picture in the user's own words. */
const SENT = { width: 216, height: 160 };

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
        <MentionedText text={part.text} />
      </Text>
    );
  }
  if (part.type === 'file') {
    const { name, mime = '', assetId, size } = part.file;
    if (assetId === undefined) return <FileName name={name || texts.file['file-text']} icon="file-text" color="#FFFFFF" />;
    const file = { name: name || texts.file['file-text'], mime, assetId, size };
    return <OriginalFile file={file} isPicture={mime.startsWith('image/')} color="#FFFFFF" />;
  }
  if (part.type === 'sent') {
    if (!part.isPicture || isOver)
      return <FileName name={part.name} icon={part.isPicture ? 'image' : 'file-text'} color={pale ? colors.text1 : '#FFFFFF'} />;
    return (
      <View style={[SENT, styles.place]}>
        <Spinner />
      </View>
    );
  }
  const { image, uri, name = '' } = part;
  if (image !== undefined) return <ComputerPicture image={image} fit="cover" style={SENT} color="#FFFFFF" />;
  if (uri.startsWith('data:image/')) return <Picture uri={uri} name={name} style={SENT} color="#FFFFFF" />;
  return <FileName name={name || texts.file.image} icon="image" color="#FFFFFF" />;
}

const useStyles = makeStyles(({ colors, radius }) => ({
  place: { maxWidth: '100%', borderRadius: radius.sm, backgroundColor: colors.bgPanel2, alignItems: 'center', justifyContent: 'center' },
}));
