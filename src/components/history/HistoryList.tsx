import { useIsFocused } from 'expo-router';
import { useMemo, useState, type ReactElement } from 'react';
import { FlatList } from 'react-native';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { drawerCacheOwner } from './drawer-owner';
import type { ChangeView, HistoryView } from './history-view';
import { HistoryRow, rowKey, type RowActions } from './HistoryRow';
import { RenameDialog } from './RenameDialog';
import { createRowTaps } from './row-taps';
import { historyTexts as texts } from './texts';
import { useFurtherSearch } from './use-further-search';
import { useHistoryActions } from './use-history-actions';
import { useHistoryRows } from './use-history-rows';

interface HistoryListProps {
  /** What scrolls with the rows, where it would leave them no room. */
  readonly head: ReactElement | null;
  readonly open: boolean;
  readonly view: HistoryView;
  readonly changeView: ChangeView;
  readonly query: string;
  readonly openSession: (id: string) => void;
}

/** What fills the tallest phone. */
const FIRST_ROWS = 12;

/** The button for more is a row of its own: it comes after all others, so that none that is drawn later moves it away from a finger. */
const LOAD_MORE = 'load-more' as const;

/** The computer's sessions as they were when the drawer opened, and what has changed since. Another opening is another list. */
export function HistoryList({ head, open, view, changeView, query, openSession }: HistoryListProps) {
  const styles = useStyles();
  const [openedAt] = useState(clock.wall);
  // Their ages, by the clock that dates them.
  const now = openedAt + useOrvoStore((state) => state.computerAheadMs);
  const { rows, putInOrder } = useHistoryRows(view, query);
  const history = useHistoryActions(open);
  const hasMore = useOrvoStore((state) => state.hasMoreConversations);
  const isLoading = useOrvoStore((state) => state.loadingMoreConversations);
  const isSearchingOn = useFurtherSearch(query, !open || rows.length >= FIRST_ROWS);
  const taps = useRowTaps(open);
  const readAgain = async () => {
    if (await history.readAgain()) putInOrder();
  };
  const failure = {
    kind: 'error',
    text: texts.loadFailed,
    details: texts.loadFailedDetails,
    actions: [{ label: texts.retry, onPress: readAgain }],
  } as const;
  const loading = { kind: 'progress', text: isSearchingOn ? texts.searchingOn : texts.loading } as const;
  useChatStatusNotice(isLoading || isSearchingOn ? loading : history.isOutdated ? failure : null, {
    surface: 'history-load',
    active: open,
  });
  const operation = history.renaming === null ? texts.updating : texts.saving;
  useChatStatusNotice(history.busy ? { kind: 'progress', text: operation } : null, { surface: 'history-operation', active: open });

  const { expandedGroups, showsEarlier } = view;
  const actions: RowActions = {
    taps,
    openSession,
    handleLongPress: history.handleLongPress,
    handleWorkspaceLongPress: history.handleWorkspaceLongPress,
    toggleWorkspaceFold: history.toggleWorkspaceFold,
    toggleGroupExpanded(key) {
      const others = new Set(expandedGroups);
      if (!others.delete(key)) others.add(key);
      changeView({ expandedGroups: others });
    },
    showEarlier() {
      changeView({ showsEarlier: !showsEarlier });
    },
  };
  const loadMore = hasMore && !isSearchingOn && (
    <Button kind="quiet" label={texts.loadMore} disabled={isLoading} onPress={() => void history.loadMore()} />
  );
  return (
    <>
      <FlatList
        // Other rows begin at their top. With the field among them one is there already, and writes.
        key={head === null ? query || view.view : 'all'}
        ListHeaderComponent={head}
        data={rows.length > 0 && loadMore ? [...rows, LOAD_MORE] : rows}
        keyExtractor={(item) => (item === LOAD_MORE ? item : rowKey(item))}
        renderItem={({ item }) => (item === LOAD_MORE ? <>{loadMore}</> : <HistoryRow row={item} actions={actions} now={now} />)}
        initialNumToRender={FIRST_ROWS}
        maxToRenderPerBatch={20}
        // More of them than are in sight come once the drawer has slid in.
        updateCellsBatchingPeriod={300}
        windowSize={7}
        keyboardShouldPersistTaps="handled"
        style={styles.list}
        contentContainerStyle={styles.rows}
        ListEmptyComponent={
          <>
            <Text tone="quiet" style={styles.nothing}>
              {query === '' ? texts.none : isSearchingOn ? texts.searchingOn : hasMore ? texts.noMatchYet : texts.noMatch}
            </Text>
            {loadMore}
          </>
        }
      />
      {history.renaming !== null && (
        <RenameDialog title={history.renaming.title} busy={history.busy} onSave={history.submitRename} onClose={history.endRenaming} />
      )}
    </>
  );
}

/** Rows can be tapped while the drawer is open over the page in front, and shows the sessions of whoever is signed in now. */
function useRowTaps(open: boolean) {
  const { store } = useCore();
  const focused = useIsFocused();
  const owner = useOrvoStore(drawerCacheOwner);
  return useMemo(
    () => createRowTaps(() => (open && focused && drawerCacheOwner(store.getState()) === owner ? owner : null)),
    [open, focused, store, owner],
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  list: { flex: 1 },
  rows: { paddingBottom: spacing.md },
  nothing: { textAlign: 'center', paddingHorizontal: spacing.lg, paddingVertical: 56 },
}));
