import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useShallow } from 'zustand/react/shallow';
import { isAbort } from '../../../lib/coded-error';
import { entryOf } from '../../../lib/records';
import {
  CONNECTION_PATH_ICONS,
  connectionPathOf,
  describeConnectionPath,
} from '../../features/control-plane/connection/model/connection-path-view';
import { resolveTransportCapabilities } from '../../features/control-plane/connection/model/transport-capabilities';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOpenApp } from '../mini-apps/use-open-app';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { TitledPage } from '../shell/TitledPage';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { IconButton } from '../ui/IconButton';
import { ScreenState } from '../ui/ScreenState';
import { Text } from '../ui/Text';
import { AppTile } from './AppTile';
import { RoadLine } from './RoadLine';
import { appsTexts as texts } from './texts';
import { useAppIcons } from './use-app-icons';
import { useAppsInStep } from './use-apps-in-step';
import { useFavoriteSync } from './use-favorite-sync';
import { useToast } from './use-toast';

/** The computer's apps that have a page for the phone. A long press puts one on the home page. */
export function AppsScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const { tell, toast } = useToast();
  useSurfaceTag('apps');
  const list = useAppsInStep(useFocusedForeground());
  const apps = useOrvoStore((state) => state.computerApps)?.filter(({ hasMobileUi }) => hasMobileUi);
  const outdated = useOrvoStore((state) => state.outdatedApps);
  const favorites = useOrvoStore((state) => state.favorites?.ids);
  const icons = useOrvoStore((state) => state.appIcons);
  useAppIcons(apps ?? []);
  const toggle = useToggle(tell);
  const openApp = useOpenApp();
  const refreshNow = useOrvoStore((state) => state.refreshAppsNow);
  /** The apps that are known stay: what fails is told beside them. */
  const refresh = () => {
    if (apps === undefined || apps.length === 0) void list.again();
    else
      refreshNow().catch((error: unknown) => {
        if (!isAbort(error)) tell(failureText(error, texts.unreadable));
      });
  };
  return (
    <TitledPage
      title={texts.title}
      onBack={useSafeBack()}
      end={<IconButton icon="refresh" label={texts.refresh} color={colors.text2} onPress={refresh} style={styles.refresh} />}
    >
      <View style={styles.head}>
        <ComputerRoad />
        <Text variant="caption" tone="faint">
          {texts.hint}
        </Text>
      </View>
      {apps !== undefined && apps.length > 0 ? (
        <ScrollView style={styles.list} contentContainerStyle={[styles.grid, { paddingBottom: bottom + 96 }]}>
          {apps.map((app) => (
            <AppTile
              key={app.id}
              app={app}
              icon={entryOf(icons, app.id)?.icon ?? null}
              outdated={outdated.has(app.id)}
              favorite={favorites?.includes(app.id) ?? false}
              onPress={() => {
                void openApp(app.id, app.name);
              }}
              onHold={(favorite) => void toggle(app.id, favorite)}
            />
          ))}
        </ScrollView>
      ) : (
        <Nothing list={list} isKnown={apps !== undefined} />
      )}
      {toast}
    </TitledPage>
  );
}

function Nothing({ list, isKnown }: { readonly list: ReturnType<typeof useAppsInStep>; readonly isKnown: boolean }) {
  const connecting = useOrvoStore((state) => state.connectionState === 'connecting');
  if (!isKnown && (list.loading || connecting)) return <ScreenState kind="loading" />;
  if (list.error !== null && !isAbort(list.error)) {
    const retry = { label: texts.retry, onPress: () => void list.again() };
    return <ScreenState kind="error" title={failureText(list.error, texts.unreadable)} action={retry} />;
  }
  return isKnown && <ScreenState kind="empty" icon="grid" title={texts.none} details={texts.noneDetails} />;
}

/** One change of an app at a time. */
function useToggle(tell: (text: string) => void) {
  const setMobileFavorite = useOrvoStore((state) => state.setMobileFavorite);
  const sync = useFavoriteSync(tell);
  const [underWay] = useState(() => new Set<string>());
  return async (id: string, favorite: boolean) => {
    if (underWay.has(id)) return;
    underWay.add(id);
    try {
      await setMobileFavorite(id, favorite);
      tell(favorite ? texts.added : texts.removed);
    } catch (error) {
      if (!isAbort(error)) tell(failureText(error, texts.notKept));
      return;
    } finally {
      underWay.delete(id);
    }
    sync();
  };
}

function ComputerRoad() {
  const road = useOrvoStore(useShallow(connectionPathOf));
  const open = useOrvoStore((state) => resolveTransportCapabilities(state).appRpcCapable);
  const { stateLine, reasonLabel } = describeConnectionPath(road, deviceCopy());
  const state = reasonLabel === '' ? stateLine : `${stateLine} · ${reasonLabel}`;
  return (
    <RoadLine icon={CONNECTION_PATH_ICONS[road.path]} text={open || road.path === 'offline' ? state : state + texts.unusable} open={open} />
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  refresh: { marginRight: -11 },
  head: { gap: 10, paddingTop: spacing.md },
  // The outer icons stand on the page's margins.
  list: { flex: 1, marginHorizontal: -spacing.lg },
  grid: { flexDirection: 'row', flexWrap: 'wrap', rowGap: spacing.lg, paddingTop: spacing.xl },
}));
