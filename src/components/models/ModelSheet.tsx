import { useState, type ReactNode } from 'react';
import { View } from 'react-native';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { useOpenModal } from '../shell/use-open-modal';
import { SheetModal } from '../status/SheetModal';
import { Button } from '../ui/Button';
import { SearchField } from '../ui/SearchField';
import { ModelList } from './ModelList';
import { modelTexts as texts } from './texts';
import { useFreshCatalog } from './use-fresh-catalog';

interface ModelSheetProps {
  readonly open: boolean;
  readonly onClose: () => void;
  /** A line about what the choice is for. */
  readonly subtitle?: string;
  readonly chosen: ModelSelection | null;
  /** Whose models can be chosen; without one everybody's. */
  readonly providerFilter?: string | undefined;
  /** A choice is on its way: the next one has to wait. */
  readonly busy?: boolean;
  readonly onChoose: (model: ModelSelection) => void;
  /** What stands above the list. */
  readonly children?: ReactNode;
}

/** The computer's models, to choose one. Its page keeps it mounted, so that it opens as it was left. */
export function ModelSheet({ open, ...sheet }: ModelSheetProps) {
  const [search, setSearch] = useState('');
  const [opened, setOpened] = useState<ReadonlyMap<string, boolean>>(new Map());
  return open && <OpenSheet {...sheet} search={search} onSearch={setSearch} opened={opened} onFold={setOpened} />;
}

interface OpenSheetProps extends Omit<ModelSheetProps, 'open'> {
  readonly search: string;
  readonly onSearch: (search: string) => void;
  readonly opened: ReadonlyMap<string, boolean>;
  readonly onFold: (opened: ReadonlyMap<string, boolean>) => void;
}

function OpenSheet(sheet: OpenSheetProps) {
  const { onClose, subtitle, chosen, providerFilter, busy = false, onChoose, children, search, onSearch, opened, onFold } = sheet;
  const styles = useStyles();
  useOpenModal('model');
  const catalog = useOrvoStore((state) => state.agentCatalog);
  const contents = useOrvoStore((state) => state.catalogContents);
  const loadAgain = useFreshCatalog();
  const title =
    providerFilter === undefined
      ? texts.title
      : texts.titleOf((catalog ?? contents)?.providers.find(({ id }) => id === providerFilter)?.name ?? providerFilter);
  return (
    <SheetModal title={title} subtitle={subtitle} beside={texts.closeBeside} onClose={onClose} height="72%">
      <View style={styles.controls}>
        <SearchField name={texts.search} value={search} onChangeText={onSearch} />
        {children}
      </View>
      {catalog === null && loadAgain === null && <Awaited />}
      {catalog === null && loadAgain !== null && <Button kind="quiet" label={texts.loadAgain} onPress={loadAgain} />}
      {catalog !== null && (
        <ModelList
          catalog={catalog}
          query={{ search, chosen, opened, providerFilter }}
          disabled={busy}
          onFold={onFold}
          onChoose={onChoose}
        />
      )}
    </SheetModal>
  );
}

/** Where the first rows will stand. */
function Awaited() {
  const styles = useStyles();
  return (
    <View aria-hidden style={styles.awaited}>
      {[120, 180, 150, 96].map((width) => (
        <View key={width} style={styles.awaitedRow}>
          <View style={[styles.bar, { width }]} />
          <View style={[styles.bar, styles.thin]} />
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  controls: { gap: spacing.md, paddingHorizontal: spacing.xl, paddingBottom: spacing.md },
  awaited: { paddingHorizontal: spacing.xl },
  awaitedRow: { height: 56, justifyContent: 'center', gap: spacing.sm },
  bar: { height: 12, borderRadius: 6, backgroundColor: colors.inputFill },
  thin: { width: 72, height: 8 },
}));
