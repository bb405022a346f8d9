import { useState } from 'react';
import { View } from 'react-native';
import { tellUser } from '../../../lib/coded-error';
import type { AppDeepLink } from '../../../shared/app-links/app-deep-link';
import type { MobileApp } from '../../features/control-plane/clients/model/mini-app-records';
import { clipboard } from '../../platform/clipboard';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { appTexts } from '../mini-apps/texts';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { RowGroup } from '../ui/rows/RowGroup';
import { Text } from '../ui/Text';
import type { Task } from './AppActionSheet';
import { AppIcon } from './AppIcon';
import { menuTexts as texts } from './texts';
import { useAppIcon } from './use-app-icons';
import { useFavoriteSync } from './use-favorite-sync';

interface AppDetailsProps {
  readonly id: string;
  readonly link: AppDeepLink | null;
  /** Undefined while nobody knows it. */
  readonly app: MobileApp | undefined;
  readonly isBusy: boolean;
  readonly run: Task;
  readonly tell: (message: string) => void;
  readonly onClose: () => void;
  readonly onShow: (section: 'reviews' | 'source') => void;
}

/** Of what the app says of itself: its buttons stay in reach. */
const MOST_LINES = 8;

export function AppDetails({ id, link, app, isBusy, run, tell, onClose, onShow }: AppDetailsProps) {
  const styles = useStyles();
  const favorite = useOrvoStore((state) => state.favorites?.ids.includes(id) ?? false);
  const setMobileFavorite = useOrvoStore((state) => state.setMobileFavorite);
  const installApp = useOrvoStore((state) => state.installApp);
  const openMobileAppLink = useOrvoStore((state) => state.openMobileAppLink);
  const [copied, setCopied] = useState(false);
  const sync = useFavoriteSync(tell);
  const mark = async () => {
    await setMobileFavorite(id, !favorite);
    sync();
  };
  const isInstalled = app?.installed === true;
  return (
    <>
      <View style={styles.about}>
        <AppIcon size={56} icon={useAppIcon(id)} address={app?.iconUrl} />
        <Text tone="quiet" numberOfLines={MOST_LINES} style={styles.description}>
          {app?.description || texts.undescribed}
        </Text>
      </View>
      {isInstalled && link !== null && (
        <Button
          label={link.action === null ? texts.openApp : texts.openLink}
          disabled={isBusy}
          onPress={() => {
            run(async () => {
              const opened = await openMobileAppLink(link.href);
              if (opened.ok) onClose();
              else if (opened.code === 'app_not_installed') throw tellUser(appTexts.gone);
            });
          }}
        />
      )}
      {!isInstalled && (
        <Button
          label={texts.install}
          disabled={isBusy}
          onPress={() => {
            run(() => installApp(id));
          }}
        />
      )}
      <RowGroup style={styles.rows}>
        <MenuRow
          first
          icon="link"
          title={copied ? texts.copied : texts.copyLink}
          disabled={isBusy || link === null}
          onPress={() => {
            run(async () => {
              await clipboard.setText(link?.href ?? '');
              setCopied(true);
            });
          }}
        />
        <MenuRow
          icon="star"
          title={favorite ? texts.remove : texts.add}
          disabled={isBusy}
          onPress={() => {
            run(mark);
          }}
        />
        <MenuRow
          leads
          icon="code"
          title={texts.source}
          disabled={isBusy}
          onPress={() => {
            onShow('source');
          }}
        />
        <MenuRow
          leads
          icon="message"
          title={texts.reviews}
          disabled={isBusy}
          onPress={() => {
            onShow('reviews');
          }}
        />
      </RowGroup>
    </>
  );
}

interface MenuRowProps {
  readonly icon: IconName;
  readonly title: string;
  readonly first?: boolean;
  /** To another view of the menu. */
  readonly leads?: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function MenuRow({ icon, title, first = false, leads = false, disabled, onPress }: MenuRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={[styles.row, !first && styles.divided, disabled && styles.resting]}
    >
      <Icon name={icon} size={20} color={colors.text2} />
      <Text variant="reading" style={styles.title}>
        {title}
      </Text>
      {leads && <Icon name="chevron-right" size={16} color={colors.text3} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  about: { flexDirection: 'row', alignItems: 'center', gap: 14, marginBottom: spacing.sm },
  description: { flex: 1 },
  rows: { marginTop: spacing.xs },
  row: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  resting: { opacity: 0.45 },
  title: { flex: 1 },
}));
