import { useContext, type ReactNode } from 'react';
import { View } from 'react-native';
import type { UserRowPart } from '../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ComputerPicture } from '../pictures/ComputerPicture';
import { OriginalFile } from '../pictures/OriginalFile';
import { Picture } from '../pictures/Picture';
import { QuietPictures } from '../pictures/quiet-pictures';
import { FileName } from '../rich-text/FileName';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { MentionedText } from './MentionedText';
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
        <Picture uri={uri} name={name} style={styles.picture} color="#FFFFFF" />
      ) : (
        <ComputerPicture image={image} fit="cover" style={styles.picture} color="#FFFFFF" />
      )}
    </Named>
  );
}

/** A picture with its name below it, unless the name alone stands for it. */
function Named({ name, pale, children }: { readonly name: string; readonly pale: boolean; readonly children: ReactNode }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isQuiet = useContext(QuietPictures);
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
