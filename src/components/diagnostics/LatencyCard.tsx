import { makeStyles } from '../../theme/make-styles';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { probeLines } from './live-words';
import { pageTexts as texts } from './page-texts';
import { Panel } from './Panel';

/** Five questions to the computer, one after the other: each answer shows as it comes. */
export function LatencyCard({ onEnd }: { readonly onEnd: () => void }) {
  const styles = useStyles();
  const probe = useOrvoStore((state) => state.latencyProbe);
  const probeLatency = useOrvoStore((state) => state.probeLatency);
  const { press } = usePress();
  const isProbing = probe?.probing === true;
  const [samples, summary] = probe === null ? [] : probeLines(probe);
  return (
    <Panel title={texts.latency}>
      <Button
        kind="quiet"
        icon="activity"
        label={isProbing ? texts.probing : texts.probe}
        disabled={isProbing}
        onPress={() => void press('probe', probeLatency, { done: onEnd, failed: onEnd })}
        style={styles.button}
      />
      {samples !== undefined && <Text variant="caption">{samples}</Text>}
      {summary !== undefined && (
        <Text variant="caption" tone="quiet">
          {summary}
        </Text>
      )}
    </Panel>
  );
}

const useStyles = makeStyles(({ colors }) => ({ button: { backgroundColor: colors.accentSoft } }));
