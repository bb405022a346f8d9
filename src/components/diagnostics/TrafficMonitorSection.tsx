import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { isInReach } from '../../features/control-plane/connection/model/how-connected';
import type { TrafficRecording } from '../../features/control-plane/diagnostics/model/traffic-recording';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { useBeat } from '../page-work/use-beat';
import { usePress } from '../page-work/use-press';
import { useCore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { trafficTexts as texts } from './page-texts';
import { Panel } from './Panel';
import { ReportView } from './ReportView';
import { fmtRate, surfaceLabel } from './traffic-view';

/** Records what travels while the user does something, and shows where it came from. */
export function TrafficMonitorSection() {
  const styles = useStyles();
  const { traffic } = useCore().diagnostics;
  const { isRecording, ids } = useRecorder();
  const [report, setReport] = useState<TrafficRecording | null>(null);
  const toggle = useToggle(setReport);
  const open = (id: string) => {
    const recording = traffic.loadTrafficRecording(id);
    if (recording === null) showDialog(texts.unreadable);
    else setReport(recording);
  };
  return (
    <Panel title={texts.title}>
      {isRecording ? <Running {...toggle} /> : <RecordButton label={texts.start} {...toggle} />}
      {report !== null && (
        <>
          <ReportView key={report.id} recording={report} />
          <Button
            kind="plain"
            label={texts.close}
            onPress={() => {
              setReport(null);
            }}
          />
        </>
      )}
      {report === null && !isRecording && ids.length > 0 && (
        <View>
          <Text variant="caption" tone="quiet">
            {texts.older}
          </Text>
          {ids.map((id) => (
            <Pressable
              key={id}
              role="button"
              aria-label={id}
              onPress={() => {
                open(id);
              }}
              style={styles.older}
            >
              <Text variant="caption" tone="accent">
                {id}
              </Text>
            </Pressable>
          ))}
        </View>
      )}
    </Panel>
  );
}

function useRecorder() {
  const { traffic } = useCore().diagnostics;
  const look = () => ({ isRecording: traffic.isTrafficRecording(), ids: traffic.listTrafficRecordings() });
  const [state, setState] = useState(look);
  useEffect(
    () =>
      traffic.subscribeTraffic(() => {
        setState({ isRecording: traffic.isTrafficRecording(), ids: traffic.listTrafficRecordings() });
      }),
    [traffic],
  );
  return state;
}

/** What the button does. It rests until a recording that has ended is written. */
function useToggle(show: (report: TrafficRecording | null) => void) {
  const { store, diagnostics } = useCore();
  const { traffic } = diagnostics;
  const { busy, press } = usePress();
  const start = () => {
    show(null);
    traffic.startTrafficRecording();
    const state = store.getState();
    if (isInReach(state)) state.resetEgressCount().catch(() => undefined);
  };
  return {
    busy: busy !== null,
    onPress() {
      if (busy !== null) return;
      if (traffic.isTrafficRecording()) void press('stop', traffic.stopTrafficRecording, { done: show });
      else start();
    },
  };
}

interface RecordButtonProps {
  readonly label: string;
  readonly runs?: boolean;
  readonly busy: boolean;
  readonly onPress: () => void;
}

function RecordButton({ label, runs = false, busy, onPress }: RecordButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={busy}
      onPress={onPress}
      style={[styles.record, runs && styles.runs, busy && styles.resting]}
    >
      <View style={[styles.dot, runs && styles.white]} />
      <Text variant="label" tone={runs ? 'onAccent' : 'plain'} style={styles.seconds}>
        {label}
      </Text>
    </Pressable>
  );
}

const SHOWN_SURFACES = 4;

/** Draws itself anew each second, and nothing else. */
function Running(button: Pick<RecordButtonProps, 'busy' | 'onPress'>) {
  const styles = useStyles();
  const { traffic } = useCore().diagnostics;
  const look = () => ({
    seconds: Math.max(0, Math.round((clock.wall() - (traffic.getRecordingStartedAt() ?? clock.wall())) / 1000)),
    rate: traffic.getLiveRate(),
  });
  const [{ seconds, rate }, setNow] = useState(look);
  useBeat(() => {
    setNow(look());
    return Promise.resolve();
  }, 1000);
  const surfaces = Object.entries(rate?.bySurface ?? {})
    .sort(([, a], [, b]) => b - a)
    .slice(0, SHOWN_SURFACES);
  return (
    <>
      <RecordButton runs label={texts.stop(seconds)} {...button} />
      <View style={styles.live}>
        <Text variant="title" style={styles.seconds}>
          {texts.rate(fmtRate(rate?.bytesDown ?? 0), fmtRate(rate?.bytesUp ?? 0))}
        </Text>
        {surfaces.map(([surface, bytes]) => (
          <Text key={surface} variant="caption" tone="quiet" numberOfLines={1}>
            {surfaceLabel(surface)}: {fmtRate(bytes)}
          </Text>
        ))}
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  record: {
    minHeight: size.inputPill,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    borderRadius: size.inputPill / 2,
    backgroundColor: colors.inputFill,
  },
  // White on the dark palette's own red would be too pale.
  runs: { backgroundColor: '#DC2626' },
  resting: { opacity: 0.6 },
  dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: colors.danger },
  white: { backgroundColor: '#FFFFFF' },
  seconds: { fontVariant: ['tabular-nums'] },
  // Room for all its lines, whatever travels in a second.
  live: { minHeight: 24 + SHOWN_SURFACES * 17 + 24, padding: spacing.md, borderRadius: radius.md, backgroundColor: colors.inputFill },
  older: { minHeight: size.touchMin, justifyContent: 'center' },
}));
