import { useEffect, useMemo, useRef, useState } from 'react';
import { View } from 'react-native';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import type { DisplayReadRequest } from '../../features/control-plane/storage/display/display-read-repository';
import { isUsageStats, type UsageStats } from '../../features/control-plane/storage/model/display-payloads';
import { makeStyles } from '../../theme/make-styles';
import { useDisplayRead } from '../page-work/use-display-read';
import { useReach } from '../page-work/use-reach';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { ListRow } from '../ui/rows/ListRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { RowNote } from '../ui/rows/RowNote';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { Segments } from '../ui/Segments';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { usageTexts as texts } from './texts';
import { UsageFigures } from './UsageFigures';

const FRESH_MS = 60_000;

/** What the chosen computer has used. Its own figures; the phone keeps the last ones for when it is away. */
export function UsageSection() {
  const styles = useStyles();
  const [range, setRange] = useState<UsageStats['range']>('week');
  /** A range was chosen here, so the way back to another one has to stay. */
  const [hasChosen, setHasChosen] = useState(false);
  const reach = useReach();
  const isAway = reach === 'away';
  const { data, loading, error } = useUsage(range, reach === 'near');
  /** Of the figures shown last: another range takes their room, so that nothing below moves twice. */
  const [room, setRoom] = useState(0);
  return (
    <>
      <SectionTitle title={texts.section} />
      {isAway && data === null && !hasChosen ? (
        <RowGroup>
          <ListRow first disabled icon="bar-chart" {...texts.away} />
        </RowGroup>
      ) : (
        <>
          <RowGroup style={styles.card}>
            {isAway && data !== null && <RowNote icon="wifi-off" text={texts.offline} style={styles.note} />}
            {data !== null && error !== null && <RowNote icon="alert-circle" text={texts.notRead} style={styles.note} />}
            <Segments
              label={texts.ranges}
              choices={texts.choices}
              chosen={range}
              onChoose={(next) => {
                setRange(next);
                setHasChosen(true);
              }}
            />
            {data === null ? (
              <View aria-busy={loading} style={[styles.instead, { height: room }]}>
                {loading || reach === 'between' ? <Spinner /> : <Text tone="quiet">{isAway ? texts.away.subtitle : texts.empty}</Text>}
              </View>
            ) : (
              // Another view than the one in its stead: the browser measures only who asks for it from the beginning.
              <View
                key="figures"
                onLayout={({ nativeEvent }) => {
                  setRoom(nativeEvent.layout.height);
                }}
                style={styles.figures}
              >
                <UsageFigures usage={data} />
              </View>
            )}
          </RowGroup>
          <Text variant="caption" tone="faint">
            {texts.note}
          </Text>
        </>
      )}
    </>
  );
}

function useUsage(range: UsageStats['range'], connected: boolean) {
  const { store } = useCore();
  const request = useMemo(
    (): DisplayReadRequest<UsageStats> => ({
      scope: 'pc',
      domain: 'usage',
      key: range,
      ttlMs: FRESH_MS,
      validate: isUsageStats,
      fetch: () => store.getState().getAgentUsageStats(range),
    }),
    [store, range],
  );
  const enabled = useFocusedForeground() && connected;
  const usage = useDisplayRead(request, enabled);

  const owner = useOrvoStore((state) => snapshotOwnerFromState(state));
  const synced = useRef<string | null>(null);
  const hasFigures = usage.data !== null;
  useEffect(() => {
    if (!enabled || !hasFigures || owner === null || synced.current === owner) return;
    synced.current = owner;
    // For the next visit; nobody waits for it now.
    store
      .getState()
      .syncAgentUsageNow()
      .catch(() => undefined);
  }, [store, enabled, hasFigures, owner]);
  return usage;
}

const useStyles = makeStyles(({ spacing }) => ({
  card: { gap: spacing.md, padding: spacing.sm },
  note: { paddingHorizontal: spacing.sm, paddingTop: spacing.xs },
  figures: { gap: spacing.md },
  // As high as three figures and their names.
  instead: { minHeight: 77, alignItems: 'center', justifyContent: 'center' },
}));
