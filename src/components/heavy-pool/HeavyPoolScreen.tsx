import { router, useIsFocused } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { asWritten } from '../../../lib/as-written';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
import type { HeavyRow } from '../../features/heavy-pool/pool';
import { showDialog } from '../../platform/dialog';
import { WebPage } from '../../platform/web-page';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useBeat } from '../page-work/use-beat';
import { useKeptRead } from '../page-work/use-kept-read';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { chosenComputerOf } from '../shell/chosen-computer';
import { TitledPage } from '../shell/TitledPage';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { Icon } from '../ui/Icon';
import { NoteBox } from '../ui/NoteBox';
import { Pressable } from '../ui/Pressable';
import { RowGroup } from '../ui/rows/RowGroup';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { mib } from './amounts';
import { type RowAction, TransferCard } from './TransferCard';

const EVERY_MS = 3000;
const nothing = () => undefined;

/** What lies in the paid pool for the chosen computer, and how far its uploads are. */
export function HeavyPoolScreen() {
  const back = useSafeBack();
  const owner = useOrvoStore(chosenComputerOf);
  return (
    <TitledPage title={deviceCopy().heavy.title} onBack={back}>
      <Body key={owner} />
    </TitledPage>
  );
}

function Body() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const { heavy } = deviceCopy();
  const isSeen = useFocusedForeground();
  const listHeavyUploads = useOrvoStore((state) => state.listHeavyUploads);
  const { data: list, error, again } = useKeptRead('pool', (signal) => listHeavyUploads(signal), isSeen);
  useBeat(again, isSeen && EVERY_MS);
  const scroller = useRef<ScrollView>(null);
  const { film, busy, act } = useRowActions(again, () => scroller.current?.scrollTo({ y: 0, animated: true }));
  const isEmpty = list?.rows.length === 0;

  return (
    <ScrollView
      ref={scroller}
      showsVerticalScrollIndicator={false}
      style={styles.scroll}
      contentContainerStyle={[styles.content, { paddingBottom: bottom + 24 }]}
    >
      <RowGroup>
        <Pressable
          role="link"
          aria-label={heavy.statement}
          onPress={() => {
            router.push('/heavy-statement');
          }}
          style={styles.link}
        >
          <Icon name="receipt" size={20} color={colors.text2} />
          <Text variant="reading" style={styles.grows}>
            {heavy.statement}
          </Text>
          <Icon name="chevron-right" size={16} color={colors.text3} />
        </Pressable>
      </RowGroup>
      {list !== null && (
        <Text variant="line" tone="faint" style={styles.space}>
          {heavy.space(mib(list.spaceRemainingBytes))}
        </Text>
      )}
      {error !== null && <NoteBox role="alert" kind="error" text={failureText(error, heavy.unavailable)} />}
      {film !== null && (
        <View style={styles.player}>
          <WebPage
            origin={film}
            path="/"
            name={heavy.play}
            isInFront
            plays
            selectionMenu={noEntries}
            onPage={nothing}
            onMessage={nothing}
            onSelectionEntry={nothing}
            onFailure={nothing}
          />
        </View>
      )}
      {list?.rows.map((row) => {
        const [action = null, id] = (busy?.split(' ') ?? []) as [RowAction?, string?];
        return <TransferCard key={row.id} row={row} busy={id === row.id ? action : null} disabled={busy !== null} onAction={act} />;
      })}
      {list === null && error === null && (
        <View style={styles.middle} aria-busy aria-label={heavy.loading}>
          <Spinner size="large" />
        </View>
      )}
      {isEmpty && (
        <View style={styles.middle}>
          <Icon name="cloud" size={28} color={colors.text3} />
          <Text tone="quiet">{heavy.empty}</Text>
        </View>
      )}
    </ScrollView>
  );
}

const noEntries: readonly never[] = [];

/** One thing at a time, for all cards. */
function useRowActions(again: () => Promise<void>, showPlayer: () => void) {
  const controlHeavyUpload = useOrvoStore((state) => state.controlHeavyUpload);
  const openHeavyPlayback = useOrvoStore((state) => state.openHeavyPlayback);
  const shareHeavyPlayback = useOrvoStore((state) => state.shareHeavyPlayback);
  const { busy, press } = usePress<`${RowAction} ${string}`>();
  const [film, setFilm] = useState<Awaited<ReturnType<typeof openHeavyPlayback>> | null>(null);
  useEffect(() => film?.close, [film]);
  const isFocused = useIsFocused();
  useEffect(() => {
    // Nobody wants to hear a film on a page that is covered.
    const end = () => {
      setFilm(null);
    };
    return isFocused ? end : undefined;
  }, [isFocused]);
  const { heavy } = deviceCopy();

  const begin = (action: RowAction, row: HeavyRow) => {
    const work = async (left: AbortSignal) => {
      if (action === 'play') {
        const opened = await openHeavyPlayback(row.id);
        if (left.aborted) {
          opened.close();
          return;
        }
        setFilm(opened);
        showPlayer();
      } else if (action === 'share') await shareHeavyPlayback(row.id);
      else {
        await controlHeavyUpload(row, action);
        await again();
      }
    };
    void press(`${action} ${row.id}`, work, {
      failed(error) {
        showDialog({ title: heavy.title, message: failureText(error, heavy.error) });
        void again();
      },
    });
  };
  return {
    busy,
    film: film?.origin ?? null,
    act(action: RowAction, row: HeavyRow) {
      if (action !== 'delete') {
        begin(action, row);
        return;
      }
      const title = row.state === 'complete' ? heavy.remove : heavy.cancel;
      const remove = {
        text: title,
        style: 'destructive',
        onPress: () => {
          begin(action, row);
        },
      } as const;
      showDialog({ title, message: asWritten(row.name), buttons: [{ text: heavy.back, style: 'cancel' }, remove] });
    },
  };
}

const useStyles = makeStyles(({ spacing, radius }) => ({
  scroll: { flex: 1, marginHorizontal: -spacing.lg },
  content: { flexGrow: 1, gap: spacing.md, paddingTop: spacing.md, paddingHorizontal: spacing.lg },
  link: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: spacing.md, paddingHorizontal: spacing.lg },
  grows: { flex: 1 },
  space: { marginTop: spacing.sm, marginBottom: -spacing.xs, fontVariant: ['tabular-nums'] },
  player: { height: 220, borderRadius: radius.xl, overflow: 'hidden', backgroundColor: '#000000' },
  // A little above the middle.
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, paddingBottom: 96, minHeight: 200 },
}));
