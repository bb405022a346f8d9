import { Stack } from 'expo-router';
import { useEffect, useLayoutEffect, useState, type ComponentType } from 'react';
import { View } from 'react-native';
import { reloadApp } from '../../platform/reload';
import { isReplaced } from '../../platform/reload/is-replaced';
import { makeStyles } from '../../theme/make-styles';
import { usePreparationNotice } from '../status/use-preparation-notice';
import { ScreenState, type ScreenStateProps } from '../ui/ScreenState';
import { useSafeBack } from './back/use-safe-back';
import { shellTexts } from './texts';
import { TitledPage } from './TitledPage';

/**
 * A page whose script stays out of the way until it is opened or loaded ahead. What is there draws at once: React's own way to wait
 * would keep the page empty for a third of a second.
 */
export function lazyPage(read: () => Promise<ComponentType>) {
  let page: ComponentType | undefined;
  const load = async () => (page ??= await read());

  function LazyPage() {
    const [Page, show] = useState(() => page);
    const [isMissing, setMissing] = useState(false);
    useLayoutEffect(() => {
      if (page !== undefined || isMissing) return undefined;
      let isWanted = true;
      load().then(
        (loaded) => {
          show(() => loaded);
        },
        async () => {
          const isGone = await isReplaced();
          if (isWanted && isGone) reloadApp();
          else setMissing(true);
        },
      );
      return () => {
        isWanted = false;
      };
    }, [isMissing]);
    if (Page !== undefined) return <Page />;
    if (!isMissing) return <Coming />;
    return (
      <Missing
        onRetry={() => {
          setMissing(false);
        }}
      />
    );
  }
  return Object.assign(LazyPage, { load });
}

/** What a page leads to is there before somebody presses it. */
export function useAhead(page: { load(): Promise<unknown> }): void {
  useEffect(() => {
    page.load().catch(() => undefined);
  }, [page]);
}

/** Mostly the script is there before anybody could read a word. */
const PATIENCE_MS = 300;

function Coming() {
  const styles = useStyles();
  const isLong = usePreparationNotice(true, { delayMs: PATIENCE_MS, scopeKey: 'script' });
  return isLong ? <Instead kind="loading" title={opening} /> : <View style={styles.page} />;
}

const { opening, missing } = shellTexts;

/** A browser without a network cannot fetch the script. */
const Missing = ({ onRetry }: { readonly onRetry: () => void }) => (
  <Instead kind="error" title={missing.title} details={missing.details} action={{ label: missing.retry, onPress: onRetry }} />
);

function Instead(state: ScreenStateProps) {
  return (
    <TitledPage title="" onBack={useSafeBack()}>
      <Stack.Screen options={{ headerShown: false }} />
      <ScreenState {...state} />
    </TitledPage>
  );
}

const useStyles = makeStyles(({ colors }) => ({ page: { flex: 1, backgroundColor: colors.bgBase } }));
