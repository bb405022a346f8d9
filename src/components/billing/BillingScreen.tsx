import { useEffect, useState } from 'react';
import { FlatList } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { TitledPage } from '../shell/TitledPage';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { ScreenState } from '../ui/ScreenState';
import { currentMonthKey, filterByScene } from './statement-view';
import { StatementFooter } from './StatementFooter';
import { StatementHeader } from './StatementHeader';
import { StatementRow } from './StatementRow';
import { statementTexts as texts } from './texts';
import { useStatement } from './use-statement';

/** Where a chosen scene has fewer entries than this, further pages are read by themselves. */
const ENOUGH_ENTRIES = 8;

/** Where the credits went, and where they came from. */
export function BillingScreen() {
  useSurfaceTag('billing');
  const back = useSafeBack();
  const signedIn = useOrvoStore((state) => Boolean(state.accountAccessToken) && state.runtimeConfig.accountBaseUrl !== '');
  const owner = useOrvoStore((state) => snapshotOwnerFromState(state, 'cloud'));
  return (
    <TitledPage title={texts.title} onBack={back}>
      {signedIn && owner !== null ? (
        <Body key={owner} />
      ) : (
        <ScreenState
          kind="empty"
          icon="file-text"
          title={texts.signedOut}
          details={texts.signedOutDetails}
          action={{ label: texts.signIn, onPress: back }}
        />
      )}
    </TitledPage>
  );
}

function Body() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [now] = useState(() => new Date(clock.wall()));
  const [scene, setScene] = useState<string | null>(null);
  const { read, error, loadingMore, loadMore, retry } = useStatement();
  const entries = filterByScene(read?.items ?? [], scene);

  const lacks = read !== null && read.hasMore && read.nextCursor !== '' && entries.length < ENOUGH_ENTRIES;
  useEffect(() => {
    if (lacks && error === null && !loadingMore) loadMore();
  });

  if (read === null) {
    return error === null ? (
      <ScreenState kind="loading" />
    ) : (
      <ScreenState kind="error" title={error} action={{ label: texts.retry, spoken: texts.retrySpoken, onPress: retry }} />
    );
  }
  return (
    <FlatList
      data={entries}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => <StatementRow entry={item} now={now} />}
      ListHeaderComponent={
        <StatementHeader
          read={read}
          month={currentMonthKey(now)}
          scene={scene}
          isEmpty={entries.length === 0}
          error={error}
          onScene={setScene}
        />
      }
      ListFooterComponent={<StatementFooter hasMore={read.hasMore} loading={loadingMore} error={error} onRetry={retry} />}
      onEndReached={loadMore}
      onEndReachedThreshold={0.4}
      showsVerticalScrollIndicator={false}
      style={styles.list}
      contentContainerStyle={[styles.entries, { paddingBottom: bottom + 24 }]}
    />
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  // From edge to edge, for what runs there.
  list: { flex: 1, marginHorizontal: -spacing.lg },
  entries: { paddingHorizontal: spacing.lg },
}));
