import { useEffect, useEffectEvent, useState } from 'react';
import { FlatList, RefreshControl, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isAbort } from '../../../lib/coded-error';
import type { MarketItem } from '../../features/control-plane/clients/model/mini-app-records';
import { isOpening } from '../../features/control-plane/connection/model/how-connected';
import { resolveTransportCapabilities } from '../../features/control-plane/connection/model/transport-capabilities';
import { failureText } from '../../features/control-plane/core/failure-text';
import { flattenDiscover } from '../../features/market/model/store-card';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { chosenComputerOf } from '../shell/chosen-computer';
import { TitledPage } from '../shell/TitledPage';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { IconButton } from '../ui/IconButton';
import { NoteBox } from '../ui/NoteBox';
import { ScreenState } from '../ui/ScreenState';
import { SearchField } from '../ui/SearchField';
import { RoadLine } from './RoadLine';
import { StoreCard } from './StoreCard';
import { storeTexts as texts } from './texts';
import { useAppsInStep } from './use-apps-in-step';

/** The market of mini apps, as the computer relays it on a direct road. */
export function StoreScreen() {
  useSurfaceTag('store');
  const goBack = useSafeBack();
  const owner = useOrvoStore(chosenComputerOf);
  return <Store key={owner} goBack={goBack} />;
}

function Store({ goBack }: { readonly goBack: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const [input, setInput] = useState('');
  const [query, setQuery] = useState('');
  /** Of the app that could not be installed. */
  const [failure, setFailure] = useState<{ readonly id: string; readonly text: string } | null>(null);
  const market = useMarket(query);
  const [wasDirect, setWasDirect] = useState(market.direct);
  if (market.direct !== wasDirect) {
    // What could not be done on one road says nothing of the next.
    setWasDirect(market.direct);
    setFailure(null);
  }
  const apps = useOrvoStore((state) => state.computerApps);
  const own = new Map(apps?.map((app) => [app.id, app]));
  const installApp = useOrvoStore((state) => state.installApp);
  const refresh = () => {
    setFailure(null);
    void market.again();
  };
  const install = async (id: string) => {
    setFailure(null);
    try {
      await installApp(id);
    } catch (error) {
      if (!isAbort(error)) setFailure({ id, text: failureText(error, texts.installFailed) });
    }
  };
  const rows = market.rows ?? [];
  // Once the computer lists the app, nothing has failed.
  const installFailure = failure === null || own.has(failure.id) ? null : failure.text;
  const message = installFailure ?? (rows.length > 0 && market.error !== null ? failureText(market.error, texts.failed) : null);
  return (
    <TitledPage
      title={texts.title}
      onBack={goBack}
      end={<IconButton icon="refresh" label={texts.refresh} color={colors.text2} onPress={refresh} style={styles.refresh} />}
    >
      <View style={styles.head}>
        <RoadLine icon={market.direct ? 'wifi' : 'wifi-off'} text={market.direct ? texts.direct : texts.notDirect} open={market.direct} />
        <SearchField
          name={texts.search}
          {...(query !== '' && { placeholder: texts.searched(query) })}
          value={input}
          onChangeText={setInput}
          onSubmitEditing={() => {
            const next = input.trim();
            if (next === query) refresh();
            else setQuery(next);
          }}
          trailing={
            input !== '' && (
              <IconButton
                icon="x"
                label={texts.clear}
                color={colors.text2}
                onPress={() => {
                  setInput('');
                  setQuery('');
                }}
              />
            )
          }
        />
        {message !== null && <NoteBox role="alert" kind="error" text={message} />}
      </View>
      <FlatList
        data={rows}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        refreshControl={<RefreshControl refreshing={false} onRefresh={refresh} tintColor={colors.accentBright} />}
        contentContainerStyle={[styles.rows, { paddingBottom: bottom + 24 }]}
        ListEmptyComponent={<Nothing market={market} query={query} retry={refresh} />}
        renderItem={({ item, index }) => (
          <StoreCard row={item} own={apps === null ? undefined : (own.get(item.id) ?? null)} first={index === 0} onInstall={install} />
        )}
      />
    </TitledPage>
  );
}

interface Found {
  readonly query: string;
  readonly rows: readonly MarketItem[];
}

/** What the market has for a query; without one, what it recommends. Asked again when a road comes on which it answers. */
function useMarket(query: string) {
  const ask = useOrvoStore((state) => state.readComputer);
  const direct = useOrvoStore((state) => resolveTransportCapabilities(state).appRpcCapable);
  const inFront = useFocusedForeground();
  useAppsInStep(inFront);
  const { data, error, loading, again } = useRead<Found>(async () => {
    if (query !== '') return { query, rows: (await ask((calls) => calls.marketSearch(query))).results };
    return { query, rows: flattenDiscover(await ask((calls) => calls.marketDiscover())) };
  }, false);
  const begin = useEffectEvent(() => void again());
  useEffect(() => {
    if (inFront && direct) begin();
  }, [inFront, direct, query]);
  return { direct, error, loading, again, rows: data?.query === query ? data.rows : null };
}

interface NothingProps {
  readonly market: ReturnType<typeof useMarket>;
  readonly query: string;
  readonly retry: () => void;
}

function Nothing({ market: { rows, direct, error, loading }, query, retry }: NothingProps) {
  const isOnItsWay = useOrvoStore(isOpening);
  if (!direct && !isOnItsWay) return <ScreenState kind="empty" icon="wifi-off" title={texts.notDirect} details={texts.notDirectDetails} />;
  if (rows === null && (isOnItsWay || loading || error === null)) return <ScreenState kind="loading" />;
  if (rows === null)
    return <ScreenState kind="error" title={failureText(error, texts.failed)} action={{ label: texts.retry, onPress: retry }} />;
  if (query !== '') return <ScreenState kind="empty" icon="bag" title={texts.noMatch} details={texts.noMatchDetails} />;
  return <ScreenState kind="empty" icon="bag" title={texts.empty} details={texts.emptyDetails} />;
}

const useStyles = makeStyles(({ spacing }) => ({
  refresh: { marginRight: -11 },
  head: { gap: 10, paddingTop: spacing.md, paddingBottom: spacing.xs },
  rows: { flexGrow: 1 },
}));
