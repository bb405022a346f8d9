import { useWindowDimensions, View } from 'react-native';
import type { AppIcon as Picture, ExtItem } from '../../features/control-plane/clients/model/mini-app-records';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { holdable } from '../ui/touch/holdable';
import { usePageWidth } from '../ui/use-page-width';
import { AppIcon } from './AppIcon';
import { HOLD_MS } from './hold-time';
import { NewsDot } from './NewsDot';
import { appsTexts as texts, marketTexts } from './texts';

interface AppTileProps {
  readonly app: ExtItem;
  readonly icon: Picture | null;
  /** The phone has an older page, or none. */
  readonly outdated: boolean;
  readonly favorite: boolean;
  readonly onPress: () => void;
  /** With whether it is to be a favourite. */
  readonly onHold: (favorite: boolean) => void;
}

/** Columns of a phone; letters of twice the size have half of them. */
const LEAST_COLUMN = 88;

export function AppTile({ app, icon, outdated, favorite, onPress, onHold }: AppTileProps) {
  const styles = useStyles();
  const width = usePageWidth();
  const { fontScale } = useWindowDimensions();
  const columns = Math.max(2, Math.floor(width / (LEAST_COLUMN * Math.max(1, Math.min(fontScale, 2) * 0.75))));
  const isPrivate = app.visibility === 'private';
  const toggle = () => {
    onHold(!favorite);
  };
  const hold = favorite ? texts.holdToRemove : texts.holdToAdd;
  return (
    <Pressable
      {...holdable(toggle, favorite ? texts.remove : texts.add)}
      role="button"
      aria-label={`${marketTexts.open(app.name)}${isPrivate ? marketTexts.privateSpoken : ''}${hold}`}
      delayLongPress={HOLD_MS}
      onLongPress={toggle}
      onPress={onPress}
      style={[styles.tile, { width: `${100 / columns}%` }]}
    >
      <View>
        <AppIcon size={64} icon={icon} />
        {outdated && <NewsDot />}
      </View>
      <View style={styles.words}>
        <Text variant="caption" numberOfLines={1} style={styles.name}>
          {app.name}
          {isPrivate && <Text style={styles.lock}>{marketTexts.private}</Text>}
        </Text>
        {app.installationState === 'cached' && (
          <Text variant="tiny" tone="faint" numberOfLines={1}>
            {texts.remembered}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  tile: { alignItems: 'center', gap: 6, userSelect: 'none' },
  // The small word has its room before it comes.
  words: { alignItems: 'center', minHeight: 34, maxWidth: '100%', paddingHorizontal: spacing.xxs },
  name: { textAlign: 'center' },
  lock: { fontSize: 10 },
}));
