// Pictures that the assistant looked at, and those that it shows.
import { memo, useContext, useState } from 'react';
import { View } from 'react-native';
import type { ImageGroupRow as GroupRow, ImageRow as Row } from '../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { RegisteredChatImage } from '../pictures/RegisteredChatImage';
import { SaidPicture } from '../rich-text/SaidPicture';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Chevron } from '../ui/Chevron';
import { Fold } from '../ui/Fold';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { keepOpenedGroup, openedGroup, PICTURE_PAGE, type OpenedGroup } from './opened-groups';
import { PictureGrid } from './PictureGrid';
import { rowTexts as texts } from './texts';
import { UnfoldingRows } from './use-unfolding';

export const ImageGroupRow = memo(function ImageGroupRow({ row }: { readonly row: GroupRow }) {
  const styles = useStyles();
  const { ink } = useTheme();
  const { hold } = useContext(UnfoldingRows);
  const account = useOrvoStore((state) => state.accountUser?.id ?? '');
  const computer = useOrvoStore((state) => state.runtimeConfig.deviceId);
  const key = [account, computer, row.sessionId, row.id].join(':');
  const [{ open, limit }, setGroup] = useState(() => openedGroup(key));
  const [showsCalls, setShowsCalls] = useState(false);
  const { images, tools } = row;
  const label = texts.viewedImages(images.length);
  const change = (next: OpenedGroup) => {
    keepOpenedGroup(key, next);
    hold(() => {
      setGroup(next);
    });
  };
  return (
    <View>
      <Pressable
        role="button"
        aria-label={label}
        aria-expanded={open}
        onPress={() => {
          change({ open: !open, limit });
        }}
        style={styles.headline}
      >
        <Icon name="image" size={14} color={ink.faint} />
        <Text variant="line" tone="quiet" style={styles.fill}>
          {label}
        </Text>
        <Chevron open={open} size={14} color={ink.faint} />
      </Pressable>
      <Fold open={open}>
        <View style={styles.content}>
          <PictureGrid images={images.slice(0, limit)} />
          {images.length > limit && (
            <Action
              label={texts.moreImages}
              onPress={() => {
                change({ open, limit: limit + PICTURE_PAGE });
              }}
            />
          )}
          <Action
            label={texts.callDetails}
            onPress={() => {
              hold(() => {
                setShowsCalls(!showsCalls);
              });
            }}
          />
          {showsCalls && tools.map((tool) => <Call key={tool.id} {...tool} />)}
        </View>
      </Fold>
    </View>
  );
});

const Action = (button: { readonly label: string; readonly onPress: () => void }) => (
  <Button kind="quiet" size="small" {...button} style={{ alignSelf: 'flex-start', paddingHorizontal: 0 }} />
);

function Call({ title = '', durationMs, args = '', result = '' }: GroupRow['tools'][number]) {
  const styles = useStyles();
  return (
    <View style={styles.call}>
      <Text variant="caption">
        {title}
        {durationMs !== undefined && <Text variant="caption" tone="faint">{` · ${(durationMs / 1000).toFixed(1)}s`}</Text>}
      </Text>
      {[args, result]
        .filter((text) => text !== '')
        .map((text, index) => (
          <Text key={index} variant="caption" selectable style={styles.said}>
            {text}
          </Text>
        ))}
    </View>
  );
}

export const ImageRow = memo(function ImageRow({ row: { image, uri, name = '' } }: { readonly row: Row }) {
  const styles = useStyles();
  return (
    <View style={styles.single}>
      {image === undefined ? (
        <SaidPicture address={uri} name={name} />
      ) : (
        <RegisteredChatImage image={image} alt={name} style={styles.picture} />
      )}
    </View>
  );
});

const useStyles = makeStyles(({ colors, radius, size, spacing, monoFont }) => ({
  headline: { minHeight: size.touchMin, paddingHorizontal: 14, flexDirection: 'row', alignItems: 'center', gap: 9 },
  fill: { flex: 1 },
  content: { gap: spacing.xs, paddingLeft: 37, paddingRight: 14, paddingBottom: spacing.sm },
  call: { gap: spacing.xs, paddingBottom: spacing.sm },
  said: { padding: 10, borderRadius: radius.sm, backgroundColor: colors.bgPanel, fontFamily: monoFont, lineHeight: 19 },
  single: { alignItems: 'flex-start' },
  picture: { width: 216, height: 160, borderRadius: radius.md },
}));
