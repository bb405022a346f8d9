// Pictures of the assistant, by their names.
import { memo } from 'react';
import { View } from 'react-native';
import type { ImageGroupRow as GroupRow, ImageRow as Row } from '../../features/control-plane/sessions/model/rows/chat-row';
import { makeStyles } from '../../theme/make-styles';
import { pictureName } from '../rich-text/picture-name';
import { FileName } from '../rich-text/FileName';
import { Text } from '../ui/Text';
import { PictureNames } from './PictureNames';
import { rowTexts as texts } from './texts';

export const ImageGroupRow = memo(function ImageGroupRow({ row }: { readonly row: GroupRow }) {
  const styles = useStyles();
  return (
    <View style={styles.group}>
      <Text variant="line" tone="quiet">
        {texts.viewedImages(row.images.length)}
      </Text>
      <PictureNames images={row.images} />
    </View>
  );
});

export const ImageRow = memo(function ImageRow({ row }: { readonly row: Row }) {
  const styles = useStyles();
  return (
    <View style={styles.group}>
      <FileName name={pictureName({ address: row.uri, name: row.name ?? row.image?.name ?? '' })} />
    </View>
  );
});

const useStyles = makeStyles(({ spacing }) => ({ group: { gap: spacing.xs, paddingVertical: spacing.sm, paddingHorizontal: 14 } }));
