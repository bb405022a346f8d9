import { useState } from 'react';
import { isInReach } from '../../features/control-plane/connection/model/is-in-reach';
import { useLasting } from '../page-work/use-lasting';
import type { Reading } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { useForeground } from '../shell/use-foreground';

/** Longer than it takes to connect again after a while in the background. */
const AWAY_MS = 2000;

/** The computer that keeps the user's letters. `isAway`: it has one, and it is worth a word that it cannot be asked. */
export function useLetterbox() {
  const isForeground = useForeground();
  const isConnected = useOrvoStore(isInReach);
  const hasFailed = useOrvoStore(({ connectionState }) => connectionState === 'error');
  const hasComputer = useOrvoStore(({ runtimeConfig }) => runtimeConfig.deviceId !== '');
  return { isConnected, isAway: useLasting(isForeground && hasComputer && !isConnected, AWAY_MS, hasFailed) };
}

/** Whether a page waits for its first letters. Cards may be there sooner, and alone they would look like all that was written. */
export function useFirstLetters(isAsked: boolean, { data, error }: Pick<Reading<unknown>, 'data' | 'error'>): boolean {
  const isWaiting = isAsked && data === null && error === null;
  const [isFirst, setFirst] = useState(isWaiting);
  // What was shown once stays.
  if (isFirst && !isWaiting) setFirst(false);
  return isFirst && isWaiting;
}
