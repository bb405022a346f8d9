import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { MOST_POINTS_ALONE } from '../../../lib/most-drawn';
import { makeStyles } from '../../theme/make-styles';
import { useOpenModal } from '../shell/use-open-modal';
import { StatusModal } from '../status/StatusModal';
import { CodeText } from '../ui/CodeText';
import { Picture } from '../ui/images/Picture';
import { Pressable } from '../ui/Pressable';
import { Drawing, NotDrawn } from './Drawing';
import { pictureTexts as texts } from './texts';

interface PictureViewProps {
  readonly uri: string;
  readonly drawing: string | undefined;
  readonly name: string;
  readonly onError: () => void;
  readonly onClose: () => void;
}

/** The whole picture, as large as the screen allows. A tap anywhere closes it. */
export function PictureView({ uri, drawing, name, onError, onClose }: PictureViewProps) {
  const styles = useStyles();
  const [tooLarge, setTooLarge] = useState(false);
  useOpenModal('image-fullview');
  return (
    <StatusModal transparent animationType="fade" onRequestClose={onClose}>
      <Pressable role="button" aria-label={texts.closeView} onPress={onClose} style={styles.ground}>
        <View style={styles.picture}>
          {drawing !== undefined ? (
            <Drawing xml={drawing} />
          ) : tooLarge ? (
            <NotDrawn />
          ) : (
            <Picture
              uri={uri}
              isChosen
              most={MOST_POINTS_ALONE}
              alt={name}
              resizeMode="contain"
              onError={(isTooLarge) => {
                setTooLarge(isTooLarge);
                if (!isTooLarge) onError();
              }}
              style={StyleSheet.absoluteFill}
            />
          )}
        </View>
        {name !== '' && (
          <CodeText variant="caption" numberOfLines={1} style={styles.name}>
            {name}
          </CodeText>
        )}
      </Pressable>
    </StatusModal>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  ground: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, backgroundColor: 'rgba(0, 0, 0, 0.94)' },
  picture: { width: '100%', height: '82%' },
  name: { paddingHorizontal: spacing.xl, color: 'rgba(255, 255, 255, 0.75)' },
}));
