import { View } from 'react-native';
import type { ExtItem, MarketItem } from '../../features/control-plane/clients/model/mini-app-records';
import { hasMobileTag, actionFor } from '../../features/market/model/store-card';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOpenApp } from '../mini-apps/use-open-app';
import { useOrvoStore } from '../shell/app-core';
import { Pressable } from '../ui/Pressable';
import { RowName } from '../ui/rows/RowName';
import { Spinner } from '../ui/Spinner';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { AppIcon } from './AppIcon';
import { marketTexts, storeTexts as texts } from './texts';
import { useAppIcon } from './use-app-icons';

interface StoreCardProps {
  readonly row: MarketItem;
  /** Null where the computer has no such app, undefined until it has said so. */
  readonly own: ExtItem | null | undefined;
  readonly first: boolean;
  readonly onInstall: (id: string) => Promise<void>;
}

export function StoreCard({ row, own, first, onInstall }: StoreCardProps) {
  const styles = useStyles();
  // Beside large letters there is no room for the button.
  const isTall = !useIsRoomy();
  const { id, name, version, description, iconUrl } = row;
  const isPrivate = row.visibility === 'private';
  return (
    <View style={[styles.card, !first && styles.divided, isTall && styles.tall]}>
      <View accessible style={styles.about}>
        <AppIcon size={48} icon={useAppIcon(id)} address={iconUrl} />
        <View style={styles.words}>
          <View style={styles.line}>
            <RowName variant="reading" style={styles.name}>
              {name}
              {isPrivate && <Text style={styles.lock}>{marketTexts.private}</Text>}
            </RowName>
            {version !== '' && <Text variant="caption" tone="faint" style={styles.version}>{`v${version}`}</Text>}
          </View>
          <Text variant="line" tone="quiet" numberOfLines={2}>
            {description || texts.undescribed}
          </Text>
          {hasMobileTag(row) && <Tag text={texts.mobile} style={styles.tag} />}
        </View>
      </View>
      <Action
        row={row}
        own={own}
        spoken={isPrivate ? name + marketTexts.privateSpoken : name}
        isTall={isTall}
        onInstall={() => void onInstall(id)}
      />
    </View>
  );
}

interface ActionProps extends Pick<StoreCardProps, 'row' | 'own'> {
  readonly spoken: string;
  readonly isTall: boolean;
  readonly onInstall: () => void;
}

/** As wide in all its states, so that nothing beside it moves. */
function Action({ row, own, spoken, isTall, onInstall }: ActionProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const installing = useOrvoStore((state) => state.installingApps.has(row.id));
  const action = actionFor(row, own, installing);
  const rests = action === 'busy' || action === 'installed';
  const openApp = useOpenApp();
  const open = () => {
    void openApp(row.id, row.name);
  };
  return (
    <Pressable
      role="button"
      aria-label={`${texts.actions[action]} ${spoken}`}
      aria-busy={action === 'busy'}
      disabled={rests}
      onPress={action === 'open' ? open : onInstall}
      style={[styles.action, isTall && styles.wide]}
    >
      <View style={[styles.pill, styles[action]]}>
        {action === 'busy' ? (
          <Spinner size={16} color={colors.accentBright} />
        ) : (
          <Text variant="label" tone={action === 'open' ? 'accent' : action === 'installed' ? 'faint' : 'plain'} numberOfLines={1}>
            {texts.actions[action]}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  card: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.md, paddingVertical: 14 },
  tall: { flexDirection: 'column', alignItems: 'stretch' },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  about: { flexGrow: 1, flexShrink: 1, flexDirection: 'row', gap: spacing.md },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: 6 },
  name: { flexShrink: 1, fontWeight: '600' },
  lock: { fontSize: 11 },
  version: { flexShrink: 0 },
  tag: { alignSelf: 'flex-start', marginTop: spacing.xs },
  action: { width: 68, minHeight: size.touchMin, justifyContent: 'center' },
  wide: { width: '100%' },
  pill: { minHeight: 34, borderRadius: 17, alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderColor: 'transparent' },
  busy: { borderColor: colors.hairline },
  open: { backgroundColor: colors.accentSoft },
  installed: {},
  install: { borderColor: colors.hairlineStrong },
}));
