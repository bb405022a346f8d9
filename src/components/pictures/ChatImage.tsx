import { useContext, useState } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { makeStyles } from '../../theme/make-styles';
import { Picture } from '../ui/images/Picture';
import { Pressable } from '../ui/Pressable';
import { holdable } from '../ui/touch/holdable';
import { Drawing, NotDrawn } from './Drawing';
import { FileButton } from './FileButton';
import { HistoryMediaOnDemand } from './history-media-on-demand';
import type { PictureSource } from './materialize-temp-file';
import { drawingIn } from './picture-data';
import { PictureMenu, usePictureActions } from './PictureMenu';
import { PictureView } from './PictureView';
import { pictureTexts as texts } from './texts';

interface ChatImageProps extends PictureSource {
  /** Of a drawing whose address does not hold it. */
  readonly svg?: string | undefined;
  /** Its place, which it has before the picture is there. */
  readonly style?: StyleProp<ViewStyle>;
  readonly fit?: 'cover' | 'contain';
  /** Of its name, while it waits for a tap. */
  readonly color?: string | undefined;
  readonly onError?: () => void;
}

/** A picture of the conversation: a tap enlarges it, held down it can be kept or given to others. */
export function ChatImage({ svg, style, fit = 'cover', color, onError = () => undefined, ...source }: ChatImageProps) {
  const styles = useStyles();
  const [open, setOpen] = useState<'view' | 'menu' | null>(null);
  const actions = usePictureActions(source);
  const { uri, name } = source;
  const drawing = svg ?? drawingIn(uri);
  const isQuiet = useContext(HistoryMediaOnDemand);
  const [revealed, setRevealed] = useState<string | null>(null);
  const [tooLarge, setTooLarge] = useState<string | null>(null);
  const close = () => {
    setOpen(null);
  };
  const showMenu = () => {
    setOpen('menu');
  };
  if (isQuiet && revealed !== uri)
    return (
      <FileButton
        icon="image"
        label={name || deviceCopy().workHistory.openOriginal}
        color={color}
        onPress={() => {
          setRevealed(uri);
        }}
      />
    );
  return (
    <>
      <Pressable
        {...holdable(showMenu, texts.keepOrShare)}
        role="button"
        aria-label={texts.spoken(name || texts.picture)}
        delayLongPress={380}
        onPress={() => {
          setOpen('view');
        }}
        onLongPress={showMenu}
        style={[styles.place, style]}
      >
        {/* A browser would open its own menu for a picture that is held down. */}
        <View style={styles.picture}>
          {drawing !== undefined ? (
            <Drawing xml={drawing} />
          ) : tooLarge === uri ? (
            <NotDrawn />
          ) : (
            <Picture
              uri={uri}
              isChosen
              alt={name}
              resizeMode={fit}
              resizeMethod="resize"
              fadeDuration={150}
              onError={(isTooLarge) => {
                if (isTooLarge) setTooLarge(uri);
                else onError();
              }}
              style={styles.whole}
            />
          )}
        </View>
      </Pressable>
      {open === 'view' && <PictureView uri={uri} drawing={drawing} name={name} onError={onError} onClose={close} />}
      {open === 'menu' && <PictureMenu name={name} actions={actions} onClose={close} />}
    </>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  place: { borderRadius: radius.sm, overflow: 'hidden', backgroundColor: colors.bgPanel2 },
  picture: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  whole: { width: '100%', height: '100%' },
}));
