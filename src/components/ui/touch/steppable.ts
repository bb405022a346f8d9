import type { AccessibilityActionEvent } from 'react-native';

const STEPS: Readonly<Record<string, 1 | -1>> = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 };

interface KeyPress {
  readonly nativeEvent: { readonly key: string };
  readonly preventDefault: () => void;
}

/** Lets a slider be moved step by step: by the gestures of a screen reader, and by the arrow keys for those at a keyboard. */
export const steppable = (onStep: (step: 1 | -1) => void) => ({
  tabIndex: 0 as const,
  accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
  onAccessibilityAction({ nativeEvent }: AccessibilityActionEvent) {
    onStep(nativeEvent.actionName === 'increment' ? 1 : -1);
  },
  onKeyDown(event: KeyPress) {
    const step = STEPS[event.nativeEvent.key];
    if (step === undefined) return;
    event.preventDefault();
    onStep(step);
  },
});
