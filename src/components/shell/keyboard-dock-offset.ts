const KEYBOARD_DOCK_GAP = 5;

/** How far a view is lifted so that it stands right above the keyboard. Both edges are places in the window. */
export function keyboardDockOffset(hostBottom: number, keyboardTop: number, open: boolean, gap = KEYBOARD_DOCK_GAP): number {
  const covered = hostBottom - keyboardTop;
  return open && Number.isFinite(covered) && covered >= 0 ? Math.max(0, covered + gap) : 0;
}
