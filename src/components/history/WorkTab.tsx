import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { SearchField } from '../ui/SearchField';
import { useIsLow } from '../ui/use-is-low';
import { DrawerTabs } from './DrawerTabs';
import type { ChangeView, HistoryView } from './history-view';
import { HistoryList } from './HistoryList';
import { historyTexts as texts } from './texts';
import { WorkHistorySync } from './WorkHistorySync';

interface WorkTabProps {
  readonly open: boolean;
  readonly view: HistoryView;
  readonly changeView: ChangeView;
  readonly openSession: (id: string) => void;
}

/** The way back to an earlier session: by its workspace, by its time, or by its name. */
export default function WorkTab({ open, view, changeView, openSession }: WorkTabProps) {
  const styles = useStyles();
  const workspace = useOrvoStore((state) => state.currentWorkspacePath || state.runtimeConfig.workspacePath);
  const count = useOrvoStore((state) => state.conversations.length);
  const query = useQuery(view.search);
  const isLow = useIsLow();
  // As it was opened: a field that moves while one writes into it would lose the keyboard.
  const [headScrolls] = useState(isLow);
  const head = (
    <>
      <WorkHistorySync key={workspace} onOpen={openSession} />
      <View style={styles.search}>
        <SearchField
          name={texts.search}
          value={view.search}
          onChangeText={(search) => {
            changeView({ search });
          }}
        />
      </View>
      {query === '' && (
        <DrawerTabs
          tabs={{ workspaces: texts.byWorkspace, all: texts.all(count) }}
          selected={view.view}
          onSelect={(name) => {
            changeView({ view: name });
          }}
        />
      )}
    </>
  );
  return (
    <>
      {!headScrolls && head}
      <HistoryList
        head={headScrolls ? head : null}
        open={open}
        view={view}
        changeView={changeView}
        query={query}
        openSession={openSession}
      />
    </>
  );
}

const PAUSE_MS = 450;
const queryOf = (text: string) => text.trim().toLowerCase();

/** What is searched for: what was written, once the writer pauses. */
function useQuery(text: string): string {
  const [query, setQuery] = useState(() => queryOf(text));
  useEffect(
    () =>
      clock.schedule(() => {
        setQuery(queryOf(text));
      }, PAUSE_MS),
    [text],
  );
  return query;
}

const useStyles = makeStyles(({ spacing }) => ({ search: { marginHorizontal: spacing.md } }));
