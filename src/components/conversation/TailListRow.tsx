import { useState } from 'react';
import { View } from 'react-native';
import type { PowerSaveLevel } from '../../features/control-plane/storage/preferences';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { Fold } from '../ui/Fold';
import { TailStatus } from './TailStatus';

const ticks: Readonly<Record<PowerSaveLevel, number>> = { performance: 1000, balanced: 2500, saver: 5000 };

export const TAIL_CLOSES_MS = 200;

/** Follows by itself what goes on, so that nothing else is drawn anew with every word of a thought. */
export function TailListRow() {
  const now = useOrvoStore((state) => state.activeTailStatus);
  const [tail, setTail] = useState(now);
  if (now !== null && now !== tail) setTail(now);
  const tickMs = useOrvoStore((state) => ticks[state.powerSaveLevel]);
  const styles = useStyles();
  if (tail === null) return null;
  const { label, ticker, tokens, sinceMs, elapsedMs, queued } = tail;
  return (
    <Fold open={now !== null} ms={TAIL_CLOSES_MS}>
      <View style={styles.line}>
        <TailStatus label={label} ticker={ticker} tokens={tokens} sinceMs={sinceMs} elapsedMs={elapsedMs} queued={queued} tickMs={tickMs} />
      </View>
    </Fold>
  );
}

const useStyles = makeStyles(({ spacing }) => ({ line: { paddingTop: spacing.md } }));
