import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

interface PreparationNoticeOptions {
  /** How long the condition has to last, counted from the last change of any of these values. */
  readonly delayMs?: number;
  /** How long the notice stays after the condition has ended. */
  readonly recoveryMs?: number;
  readonly enabled?: boolean;
  /** Whose waiting it is: another one begins anew. */
  readonly scopeKey: string;
}

/** Whether a waiting notice may show: short waits pass without one. */
export function usePreparationNotice(
  condition: boolean,
  { delayMs = 2000, recoveryMs = 0, enabled = true, scopeKey }: PreparationNoticeOptions,
): boolean {
  const [shownFor, setShownFor] = useState<string | null>(null);
  // Left behind by another scope, or with no time to stay.
  if (shownFor !== null && (!enabled || shownFor !== scopeKey || (!condition && recoveryMs <= 0))) setShownFor(null);
  const shown = enabled && shownFor === scopeKey;
  useEffect(() => {
    if (!enabled || condition === shown) return undefined;
    return clock.schedule(
      () => {
        setShownFor(condition ? scopeKey : null);
      },
      condition ? delayMs : recoveryMs,
    );
  }, [condition, delayMs, recoveryMs, enabled, scopeKey, shown]);
  return shown && (condition || recoveryMs > 0);
}
