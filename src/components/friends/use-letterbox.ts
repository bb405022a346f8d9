import { useState } from 'react';
import { useReach } from '../page-work/use-reach';
import type { Reading } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';

/** The computer that keeps the user's letters. `isExpected`: it is there, or soon will be. `isAway`: there is one, and it cannot be asked. */
export function useLetterbox() {
  const reach = useReach();
  const hasComputer = useOrvoStore(({ runtimeConfig }) => runtimeConfig.deviceId !== '');
  return { isConnected: reach === 'near', isExpected: reach !== 'away', isAway: hasComputer && reach === 'away' };
}

/** Whether a page waits for its first letters. Cards may be there sooner, and alone they would look like all that was written. */
export function useFirstLetters(isAsked: boolean, { data, error }: Pick<Reading<unknown>, 'data' | 'error'>): boolean {
  const isWaiting = isAsked && data === null && error === null;
  const [isFirst, setFirst] = useState(isWaiting);
  // What was shown once stays.
  if (isFirst && !isWaiting) setFirst(false);
  return isFirst && isWaiting;
}
