import { DarkTheme, DefaultTheme, router, Stack, ThemeProvider, usePathname } from 'expo-router';
import { useEffect, useMemo, useRef, type ReactNode } from 'react';
import { Keyboard, StatusBar, View } from 'react-native';
import { LINK_METRICS_VIEW, type AppViews } from '../../features/app-shell/app-view-pool';
import { incomingDestinations, prepareNativeNavigation } from '../../features/app-shell/native-destination';
import { scriptsOfApps } from '../../features/mini-apps/later-scripts';
import { clock } from '../../platform/clock';
import { useTheme, useThemeContext } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ConversationPage } from '../conversation/ConversationPage';
import { Apps, Store } from '../market/market-pages';
import { usePageColors } from '../mini-apps/use-page-colors';
import { computerList } from '../profile/computer-list';
import { Profile } from '../profile/Profile';
import { DialogHost } from '../status/DialogHost';
import { GlobalHealthSource } from '../status/GlobalHealthSource';
import { StatusHost } from '../status/StatusHost';
import { TimerList } from '../timers/TimersBell';
import { WorkspacePage } from '../workspace/WorkspacePage';
import { useOrvoStore, useAppViewPool, useCore } from './app-core';
import { useRootRightBack } from './back/use-edge-back';
import { useKeptPages } from './back/use-kept-pages';
import { DeviceSelectionGate } from './DeviceSelectionGate';
import { lazyPart } from './lazy-part';
import { useOpenFailureHistory, websiteUrl } from './open';
import { outOfReach } from './out-of-reach';
import { Page } from './place/Place';
import { deviceGateRouteExempt, routes } from './routes';
import { useUiForensics } from './use-ui-forensics';

const AppViewPoolHost = lazyPart(() => import('../mini-apps/AppViewPoolHost'));
const AppActionSheet = lazyPart(() => import('../market/AppActionSheet'));
const OwnFailureHistory = lazyPart(() => import('../diagnostics/OwnFailureHistory'));

/** Until the first screen stands, these would only hold it up; afterwards they open at once, also without a network. */
const PRELOAD_AFTER_MS = 1000;
const later = [WorkspacePage, Profile, Apps, Store, AppViewPoolHost, ...scriptsOfApps, AppActionSheet, OwnFailureHistory, TimerList];
const loadAhead = ({ load }: { readonly load: () => Promise<unknown> }) => load().catch(() => undefined);
const preload = () =>
  clock.schedule(() => {
    // This is where the first message leads. A slow line is for it alone until it is there.
    void loadAhead(ConversationPage).then(() => later.map(loadAhead));
  }, PRELOAD_AFTER_MS);

/** The page where a computer is chosen. Whoever is there already gets the list itself. */
const chooseDevice = (views: AppViews, path: string) => () => {
  prepareNativeNavigation(views, '/profile');
  if (path === '/profile') computerList.tell(undefined);
  else router.push('/profile');
};

/** Where one can talk to the cloud. */
const needsNoComputer = ['/', '/cloud-chat'];

/** The pages, and above them whatever concerns all of them. Each later layer lies above the earlier ones. */
export function RootShell() {
  const styles = useStyles();
  const path = usePathname();
  const { appViews, hasCloudChat } = useCore();
  const needsComputer = !deviceGateRouteExempt(path) && !(hasCloudChat && needsNoComputer.includes(path));
  const activeView = useAppViewPool((pool) => pool.activeId);
  const hasApps = useAppViewPool((pool) => pool.order.some((id) => id !== LINK_METRICS_VIEW));
  const hasAppMenu = useOrvoStore((state) => state.appMenu !== null);
  const openFailureHistory = useOpenFailureHistory();
  const swipes = useRootRightBack();
  const touches = useUiForensics(path);
  useStepAside(path);
  useKeptPages();
  usePageColors();
  useEffect(preload, []);
  // Whoever was writing on the page below would have the keyboard above the view.
  useEffect(() => {
    if (activeView !== null) Keyboard.dismiss();
  }, [activeView]);
  return (
    <View {...touches} {...swipes} style={styles.root}>
      <NavigationTheme>
        <View {...outOfReach(activeView !== null)} style={[styles.pages, activeView !== null && styles.covered]}>
          <Pages />
        </View>
      </NavigationTheme>
      {activeView !== LINK_METRICS_VIEW && needsComputer && (
        <DeviceSelectionGate websiteUrl={websiteUrl} onFailureHistory={openFailureHistory} />
      )}
      {hasApps && <AppViewPoolHost />}
      {activeView === LINK_METRICS_VIEW && <OwnFailureHistory />}
      <GlobalHealthSource chooseDevice={chooseDevice(appViews, path)} />
      <StatusHost />
      <DialogHost />
      {hasAppMenu && <AppActionSheet />}
    </View>
  );
}

/** A mini app in front steps aside when one of the app's own pages opens, unless it was opened in that very moment. */
function useStepAside(path: string): void {
  const { appViews } = useCore();
  const generation = useAppViewPool((pool) => pool.generation);
  const activation = useAppViewPool((pool) => pool.activation);
  const handled = useRef(path);
  useEffect(
    () =>
      incomingDestinations.add((destination) => {
        prepareNativeNavigation(appViews, destination);
      }),
    [appViews],
  );
  useEffect(() => {
    if (handled.current === path) return;
    handled.current = path;
    const pool = appViews.getState();
    if (pool.generation === generation && pool.activation === activation) prepareNativeNavigation(appViews, path);
  }, [appViews, path, generation, activation]);
}

function NavigationTheme({ children }: { readonly children: ReactNode }) {
  const { theme, mode } = useThemeContext();
  const value = useMemo(() => {
    const { bgBase, bgElevated, hairline, accentBright, text1 } = theme.colors;
    const base = mode === 'light' ? DefaultTheme : DarkTheme;
    const colors = { ...base.colors, background: bgBase, card: bgElevated, border: hairline, primary: accentBright, text: text1 };
    return { ...base, colors };
  }, [theme, mode]);
  return (
    <ThemeProvider value={value}>
      <StatusBar barStyle={mode === 'light' ? 'dark-content' : 'light-content'} />
      {children}
    </ThemeProvider>
  );
}

const openings = {
  sliding: { animation: 'slide_from_right' },
  'sliding, and a swipe takes it away': { animation: 'slide_from_right', fullScreenGestureEnabled: true },
  'for itself': { gestureEnabled: false },
} as const;

function Pages() {
  const { colors } = useTheme();
  return (
    <Stack
      // The tabs are pages themselves.
      screenLayout={({ route, children }) => (route.name === '(tabs)' ? children : <Page>{children}</Page>)}
      // Every page draws its own bar.
      screenOptions={{ headerShown: false, animation: 'none', contentStyle: { backgroundColor: colors.bgBase } }}
    >
      <Stack.Screen name="(tabs)" />
      {Object.entries(routes).map(
        ([name, { opens }]) => opens !== undefined && <Stack.Screen key={name} name={name} options={openings[opens]} />,
      )}
    </Stack>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  root: { flex: 1, backgroundColor: colors.bgBase },
  pages: { flex: 1 },
  covered: { pointerEvents: 'none' },
}));
