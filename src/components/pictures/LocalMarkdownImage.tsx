import { createContext, useContext, useEffect, useReducer, useState } from 'react';
import type { PictureReference } from '../../features/control-plane/sessions/model/picture-history';
import type { RegisteredImage } from '../../features/control-plane/sessions/model/projection/session-records';
import type { AssistantRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { resolveRegisteredImage } from '../../features/control-plane/sessions/model/rows/image-scope';
import { directoryOf } from '../../features/control-plane/sessions/model/state/conversation';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { RegisteredChatImage } from './RegisteredChatImage';
import { pictureTexts as texts } from './texts';

/** Where a text of the assistant stands: by that alone it is known which pictures it may mean. */
export const TextPlace = createContext<Pick<AssistantRow, 'sessionId' | 'messageId' | 'partId' | 'imageScope' | 'imageGeneration'>>({});

/** Undefined as long as nobody has said whether there is one; null when there is none. */
function useNamedPicture(href: string) {
  const { sessionId = '', messageId = '', partId, imageScope, imageGeneration = '' } = useContext(TextPlace);
  const find = useOrvoStore((state) => state.loadRegisteredImageReference);
  const workspace = useOrvoStore((state) => directoryOf(state, sessionId));
  const isLive = useOrvoStore((state) => state.realtimeHealth === 'live');
  const [attempt, again] = useReducer((count: number) => count + 1, 0);
  const question = JSON.stringify([sessionId, messageId, partId, href, workspace, imageGeneration, imageScope?.key, attempt]);
  const [answer, setAnswer] = useState<{ readonly to: string; readonly image: RegisteredImage | null; readonly hasFailed?: true }>();
  // Nobody has answered: the question is open again as soon as the phone has lost touch.
  if (!isLive && answer?.hasFailed === true) setAnswer(undefined);
  const here = resolveRegisteredImage(imageScope, href, workspace);
  /** False for a preview, which belongs to no message that could be looked up. With the computer in reach, the whole message follows. */
  const hasPlace = sessionId !== '' && messageId !== '';
  const isOpen = hasPlace && here === undefined && answer?.to !== question;
  const isAwaited = isOpen || (!hasPlace && isLive);

  useEffect(() => {
    if (!isOpen || !isLive) return undefined;
    let isWanted = true;
    const reference: PictureReference = { messageId, partId, href, workspace };
    find(sessionId, reference, imageGeneration).then(
      (image) => {
        if (isWanted) setAnswer({ to: question, image: image ?? null });
      },
      () => {
        if (isWanted) setAnswer({ to: question, image: null, hasFailed: true });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [find, href, imageGeneration, isLive, isOpen, messageId, partId, question, sessionId, workspace]);

  return { image: here ?? (isAwaited ? undefined : (answer?.image ?? null)), again };
}

/** A picture that a text of the assistant names by its path on the computer. */
export function LocalMarkdownImage({ href, alt }: { readonly href: string; readonly alt: string }) {
  const styles = useStyles();
  const { image, again } = useNamedPicture(href);
  if (image !== undefined && image !== null) return <RegisteredChatImage image={image} alt={alt} />;
  return (
    <Pressable role="button" onPress={again} disabled={image === undefined} style={styles.place}>
      <Text variant="caption" tone="faint" style={styles.words}>
        {image === undefined ? texts.reading : texts.missing(alt || texts.picture)}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, radius, spacing }) => ({
  place: {
    width: 250,
    maxWidth: '100%',
    height: 180,
    padding: spacing.md,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.sm,
    backgroundColor: colors.bgPanel2,
  },
  words: { textAlign: 'center' },
}));
