import { View } from 'react-native';
import { buildReportText, formatBytes, type TrafficRecording } from '../../features/control-plane/diagnostics/model/traffic-recording';
import { clipboard } from '../../platform/clipboard';
import { showDialog } from '../../platform/dialog';
import { sharing } from '../../platform/sharing';
import { makeStyles } from '../../theme/make-styles';
import { useBriefly } from '../page-work/use-briefly';
import { usePress } from '../page-work/use-press';
import { useCore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { EgressCompare } from './EgressCompare';
import { HeatMap } from './HeatMap';
import { trafficTexts as texts } from './page-texts';
import { minutesOf, surfaceLabel } from './traffic-view';

const SHOWN_SAMPLES = 5;
const SHOWN_HEAD = 60;
const COPIED_MS = 2000;

/** What a recording has found. */
export function ReportView({ recording }: { readonly recording: TrafficRecording }) {
  const { id, totals, pauses, samples, matrix } = recording;
  const styles = useStyles();
  const { traffic } = useCore().diagnostics;
  const { press } = usePress();
  const [copied, sayCopied] = useBriefly<string>();
  const seconds = totals.durationMs / 1000;
  const rate = (seconds > 0 ? totals.bytesDown / 1024 / seconds : 0).toFixed(1);
  const largest = samples.slice(0, SHOWN_SAMPLES);

  const share = async () => {
    if (traffic.trafficRecordingUri(id) === null) {
      showDialog(texts.gone);
      return;
    }
    const content = new TextEncoder().encode(JSON.stringify(recording));
    await sharing.share({ name: `${id}.json`, mimeType: 'application/json', content }, texts.shareTitle(id));
  };
  return (
    <>
      <View>
        <Text variant="label">{texts.head(id, Math.round(seconds), pauses.length)}</Text>
        <Text variant="caption" tone="quiet">
          {texts.totals(formatBytes(totals.bytesDown), totals.countDown, formatBytes(totals.bytesUp), totals.countUp, rate)}
        </Text>
      </View>
      <Text variant="caption" tone="quiet">
        {texts.heat}
      </Text>
      <HeatMap matrix={matrix} />
      <Text variant="caption" tone="quiet">
        {texts.timeline}
      </Text>
      <Timeline minutes={minutesOf(recording)} />
      {largest.length > 0 && (
        <>
          <Text variant="caption" tone="quiet">
            {texts.samples(largest.length)}
          </Text>
          {largest.map(({ surface, category, bytes, head }, place) => (
            <Text key={place} variant="caption" numberOfLines={2} style={styles.sample}>
              {`${surfaceLabel(surface)}/${category} ${formatBytes(bytes)}: ${head.replace(/\s+/g, ' ').slice(0, SHOWN_HEAD)}`}
            </Text>
          ))}
        </>
      )}
      <View style={styles.buttons}>
        <Button
          kind="secondary"
          label={copied ?? texts.copy}
          style={styles.button}
          onPress={() =>
            void press('copy', () => clipboard.setText(buildReportText(recording)), {
              done() {
                sayCopied(texts.copied, COPIED_MS);
              },
            })
          }
        />
        <Button
          kind="secondary"
          label={texts.share}
          style={styles.button}
          onPress={() =>
            void press('share', share, {
              failed() {
                showDialog(texts.notShared);
              },
            })
          }
        />
      </View>
      <EgressCompare matrix={matrix} />
    </>
  );
}

const TALLEST = 40;
const LOWEST = 2;

/** One bar for each minute in which something travelled. */
function Timeline({ minutes }: { readonly minutes: readonly number[] }) {
  const styles = useStyles();
  const peak = Math.max(1, ...minutes);
  if (minutes.length === 0) return <Text variant="caption">{texts.noTimeline}</Text>;
  return (
    <View>
      <View style={styles.bars}>
        {minutes.map((bytes, place) => (
          <View key={place} style={[styles.bar, { height: Math.max(LOWEST, Math.round((bytes / peak) * TALLEST)) }]} />
        ))}
      </View>
      <Text variant="caption" tone="quiet">
        {texts.minutes(minutes.length - 1, formatBytes(peak))}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, monoFont }) => ({
  sample: { fontFamily: monoFont },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  button: { flexGrow: 1 },
  bars: { height: TALLEST, flexDirection: 'row', alignItems: 'flex-end', gap: 2, overflow: 'hidden' },
  bar: { flexGrow: 1, flexShrink: 1, maxWidth: 40, borderRadius: 2, backgroundColor: colors.accent },
}));
