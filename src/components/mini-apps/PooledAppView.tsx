import { type ReactNode, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import type { RuntimeState } from '../../features/control-plane/runtime/published-state';
import { appScreen } from '../../features/mini-apps/model/app-screen';
import { APP_PAGE } from '../../features/mini-apps/open/app-site';
import type { OpenApp } from '../../features/mini-apps/open/open-app';
import { useBackButton } from '../../platform/back-button';
import { clipboard } from '../../platform/clipboard';
import { WebPage } from '../../platform/web-page';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore, useAppViewPool } from '../shell/app-core';
import { useEdgeSwipe } from '../shell/back/use-edge-swipe';
import { usePageName } from '../shell/place/use-page-name';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { AppBar } from './AppBar';
import { AppNotice } from './AppNotice';
import { appTexts } from './texts';
import { useDiagnosis } from './use-diagnosis';

/** A page's own entries replace the system's, and nobody wants to do without this one. */
const copyEntry = { key: 'copy', label: '复制' };

interface PooledAppViewProps {
  readonly id: string;
  readonly isInFront: boolean;
}

export function PooledAppView({ id, isInFront }: PooledAppViewProps) {
  const app = useOrvoStore((state) => runningApp(state, id));
  return app === undefined ? null : <RunningApp id={id} isInFront={isInFront} app={app} />;
}

/** Undefined for a moment after a fault, while the core is built anew. */
function runningApp({ openAppOf }: RuntimeState, id: string): OpenApp | undefined {
  try {
    return openAppOf(id);
  } catch {
    return undefined;
  }
}

function RunningApp({ id, isInFront, app }: PooledAppViewProps & { readonly app: OpenApp }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const close = useAppViewPool((pool) => pool.close);
  const title = useAppViewPool((pool) => pool.names[id]) ?? appTexts.untitled;
  const facts = useStore(app.facts);
  const isConnected = useOrvoStore(
    ({ connectionState, runtimeConfig }) => connectionState === 'connected' && runtimeConfig.deviceId !== '',
  );
  const { host, onLayout, keyboardBottom } = useKeyboardDock(0);
  const diagnosis = useDiagnosis(id, facts.failure?.message);
  useEffect(() => {
    if (isInFront) app.setKeyboard(keyboardBottom);
  }, [app, isInFront, keyboardBottom]);

  const { access, origin, about, failure, selectionMenu } = facts;
  const screen = appScreen({ ...facts, hasPage: origin !== null }, isInFront, isConnected);
  const name = about?.name ?? title;
  usePageName(name);
  const isCovered = screen === 'covered page';
  const goBack = isCovered ? close : app.goBack;
  useBackButton(isInFront ? goBack : undefined);
  const swipe = useEdgeSwipe(goBack);
  const framed = (content: ReactNode) => (
    <View {...swipe} style={styles.app}>
      {content}
    </View>
  );
  const leave = { label: appTexts.back, onPress: close };
  const asking =
    access.status === 'refused' ? (
      <AppNotice icon="lock" text={access.why} action={{ label: appTexts.retry, onPress: app.retryAccess }} leave={leave} />
    ) : (
      <AppNotice text={appTexts.checking} leave={leave} />
    );
  if (screen === 'nothing') return null;
  if (screen === 'gone') return framed(<AppNotice icon="grid" text={about === null ? appTexts.gone : appTexts.noPage} leave={leave} />);
  if (screen === 'access') return framed(asking);
  if (screen === 'failure') return framed(<AppNotice icon="wifi-off" text={failure?.text ?? ''} action={diagnosis} leave={leave} />);
  if (screen === 'waiting' || origin === null)
    return framed(
      <>
        <AppBar name={name} onBack={close} />
        <AppNotice
          icon="grid"
          text={isConnected ? appTexts.opening : appTexts.notOpened}
          details={isConnected ? undefined : appTexts.opensLater}
          passes
        />
      </>,
    );
  return framed(
    <>
      <AppBar name={name} facts={facts} onBack={goBack} onReconnect={app.retryRoad} />
      <View ref={host} onLayout={onLayout} style={[styles.page, { paddingBottom: bottom }]}>
        <WebPage
          key={origin}
          origin={origin}
          path={APP_PAGE}
          name={name}
          isInFront={isInFront}
          selectionMenu={selectionMenu.length === 0 ? selectionMenu : [copyEntry, ...selectionMenu]}
          onPage={app.attach}
          onMessage={app.hear}
          onSelectionEntry={(key, text) => {
            if (key === copyEntry.key) void clipboard.setText(text);
            else app.pickSelectionEntry(key);
          }}
          onFailure={app.failed}
        />
        {isCovered && <View style={StyleSheet.absoluteFill}>{asking}</View>}
      </View>
    </>,
  );
}

const useStyles = makeStyles(({ colors }) => ({
  app: { flex: 1, backgroundColor: colors.bgBase },
  page: { flex: 1, backgroundColor: colors.bgElevated, borderTopWidth: 1, borderTopColor: colors.hairline },
}));
