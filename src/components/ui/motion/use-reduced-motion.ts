import { useSyncExternalStore } from 'react';
import { AccessibilityInfo } from 'react-native';
import { createListeners } from '../../../../lib/listeners';

/** Nothing moves until the system has said that it may. */
let reduced = true;
let isAsked = false;
const changed = createListeners<void>();

function adopt(now: boolean): void {
  if (now === reduced) return;
  reduced = now;
  changed.tell();
}

function subscribe(listener: () => void): () => void {
  if (!isAsked) {
    isAsked = true;
    void AccessibilityInfo.isReduceMotionEnabled().then(adopt, () => undefined);
    AccessibilityInfo.addEventListener('reduceMotionChanged', adopt);
  }
  return changed.add(listener);
}

/** Whether the user wants things to stand still. */
export const useReducedMotion = (): boolean => useSyncExternalStore(subscribe, () => reduced);
