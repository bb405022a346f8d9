/** For what can be held besides with a finger: a screen reader names what that leads to, and does it. */
export const holdable = (onHold: () => void, label: string): object => ({
  accessibilityActions: [{ name: 'longpress', label }],
  onAccessibilityAction: onHold,
});
