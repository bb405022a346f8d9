import type { PowerSaveLevel } from '../../features/control-plane/storage/preferences';
import { useApp } from '../shell/app-core';
import { TailStatus } from './TailStatus';

const ticks: Readonly<Record<PowerSaveLevel, number>> = { performance: 1000, balanced: 2500, saver: 5000 };

/** Follows by itself what goes on, so that nothing else is drawn anew with every word of a thought. */
export function TailListRow() {
  const tail = useApp((state) => state.activeTailStatus);
  const tickMs = useApp((state) => ticks[state.powerSaveLevel]);
  if (tail === null) return null;
  const { label, ticker, tokens, sinceMs, elapsedMs, queued } = tail;
  return (
    <TailStatus label={label} ticker={ticker} tokens={tokens} sinceMs={sinceMs} elapsedMs={elapsedMs} queued={queued} tickMs={tickMs} />
  );
}
