/** After the keyboard has taken its room. */
export function showFocusedField(): void {
  document.activeElement?.scrollIntoView({ block: 'nearest' });
}
