import { Stack, useIsFocused } from 'expo-router';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useBackButton } from '../../platform/back-button';
import { makeStyles } from '../../theme/make-styles';
import { SignedIn } from '../account/SignedIn';
import { useReach } from '../page-work/use-reach';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { chosenComputerOf } from '../shell/chosen-computer';
import { usePageName } from '../shell/place/use-page-name';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { Button } from '../ui/Button';
import { PathText } from '../ui/PathText';
import { RowGroup } from '../ui/rows/RowGroup';
import { RowIcon } from '../ui/rows/RowIcon';
import { Text } from '../ui/Text';
import { TopBar } from '../ui/TopBar';
import { BrowserDock } from './BrowserDock';
import { DirectoryCard } from './DirectoryCard';
import { NewFolderSheet } from './NewFolderSheet';
import { PlaceRow } from './PlaceRow';
import { workspaceTexts as texts } from './texts';
import { createWorkspaceBrowser, currentPathOf } from './workspace-browser';

/** Where the computer works: where it is, where it was, and the way to another place. */
export function WorkspaceScreen() {
  const owner = useOrvoStore(chosenComputerOf);
  useSurfaceTag('workspace');
  return (
    <SignedIn>
      <Stack.Screen options={{ headerShown: false }} />
      <Workspaces key={owner} isOwned={owner !== null} />
    </SignedIn>
  );
}

const MOST_RECENTS = 5;
const NO_RECENTS: readonly string[] = [];

/** Those of one account and one computer. */
function Workspaces({ isOwned }: { readonly isOwned: boolean }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const back = useSafeBack();
  usePageName(texts.title);
  const connected = useOrvoStore((state) => state.connectionState === 'connected') && isOwned;
  const isAway = useReach() === 'away';
  const configured = useOrvoStore((state) => state.runtimeConfig.workspacePath);
  const known = useOrvoStore(currentPathOf);
  const recents = useOrvoStore((state) => (isOwned ? state.workspaceRecents : NO_RECENTS)).slice(0, MOST_RECENTS);
  const currentPath = isOwned ? known : '';
  const { browser, state } = useWorkspaceBrowser(connected);
  const { browsing } = state;
  // The way to another place would be pushed away by those where one was.
  const isOpening = !connected && !isAway && recents.length === 0;
  useBackButton(useIsFocused() && browsing ? browser.cancelBrowser : undefined);
  const { scroll, onBrowserLayout, onLayout, height } = useScrollToBrowser(browsing);

  return (
    <View style={[styles.page, { paddingTop: top }]}>
      <View style={styles.bar}>
        <TopBar title={texts.title} back={{ label: texts.back, onPress: browsing ? browser.cancelBrowser : back }} />
      </View>
      <ScrollView ref={scroll} onLayout={onLayout} contentContainerStyle={styles.content}>
        <RowGroup style={styles.current}>
          <RowIcon large name="drive" />
          <View style={styles.name}>
            <Text variant="caption" tone="quiet">
              {texts.current}
            </Text>
            <PathText variant="label" path={currentPath || configured || texts.unset} style={styles.path} />
          </View>
        </RowGroup>
        {recents.length > 0 && (
          <View style={styles.group}>
            <Text variant="label" tone="faint" role="heading">
              {texts.recents}
            </Text>
            <RowGroup>
              {recents.map((path, place) => (
                <PlaceRow
                  key={path}
                  icon="clock"
                  first={place === 0}
                  spoken={texts.toRecent(path)}
                  trailing={path === currentPath ? 'check' : undefined}
                  disabled={!connected || state.switching}
                  onPress={() => void browser.switchWorkspace(path)}
                >
                  <PathText path={path} style={styles.name} />
                </PlaceRow>
              ))}
            </RowGroup>
          </View>
        )}
        <View onLayout={onBrowserLayout} style={[styles.group, browsing && { minHeight: height }, isOpening && styles.untold]}>
          {browsing ? (
            <DirectoryCard state={state} start={currentPath} onOpen={(path) => void browser.loadDirectory(path)} />
          ) : (
            <Button
              kind="secondary"
              icon="folder"
              label={texts.choose}
              disabled={!connected || state.loading}
              onPress={browser.openBrowser}
            />
          )}
          {state.notice !== null && (
            <Text tone="ok" aria-live="polite" style={styles.line}>
              {state.notice}
            </Text>
          )}
          {state.error !== null && state.folderName === null && (
            <Text tone="danger" role="alert" style={styles.line}>
              {state.error}
            </Text>
          )}
          {isAway && (
            <Text tone="quiet" style={styles.line}>
              {texts.notConnected}
            </Text>
          )}
        </View>
      </ScrollView>
      {browsing && <BrowserDock state={state} browser={browser} connected={connected} currentPath={currentPath} />}
      <NewFolderSheet state={state} browser={browser} />
    </View>
  );
}

function useWorkspaceBrowser(connected: boolean) {
  const { store } = useCore();
  const [browser] = useState(() => createWorkspaceBrowser(store.getState));
  const state = useSyncExternalStore(browser.subscribe, browser.current);
  useEffect(() => browser.end, [browser]);
  useEffect(() => {
    if (connected) void browser.refresh();
  }, [browser, connected]);
  return { browser, state };
}

const GAP_BELOW_BAR = 8;

/** The directories get the whole page: what stands above them makes room. */
function useScrollToBrowser(browsing: boolean) {
  const scroll = useRef<ScrollView>(null);
  const [place, setPlace] = useState({ y: 0, height: 0 });
  useEffect(() => {
    scroll.current?.scrollTo({ y: browsing ? place.y - GAP_BELOW_BAR : 0, animated: true });
    // Only when it opens or closes: later the page is the user's.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [browsing]);
  return {
    scroll,
    height: place.height,
    onLayout({ nativeEvent }: { readonly nativeEvent: { readonly layout: { readonly height: number } } }) {
      setPlace((known) => ({ ...known, height: nativeEvent.layout.height }));
    },
    onBrowserLayout({ nativeEvent }: { readonly nativeEvent: { readonly layout: { readonly y: number } } }) {
      setPlace((known) => ({ ...known, y: nativeEvent.layout.y }));
    },
  };
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  bar: { paddingHorizontal: spacing.lg },
  content: { gap: spacing.xxl, paddingHorizontal: spacing.lg, paddingTop: GAP_BELOW_BAR },
  group: { gap: spacing.sm },
  current: { flexDirection: 'row', alignItems: 'center', gap: spacing.lg, padding: spacing.lg },
  name: { flex: 1, minWidth: 0 },
  path: { fontSize: 15, lineHeight: 21 },
  line: { textAlign: 'center' },
  untold: { display: 'none' },
}));
