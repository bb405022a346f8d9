interface MenuEvent {
  readonly nativeEvent: { readonly pointerType?: string };
  preventDefault(): void;
}

/**
 * For what can be held besides with a finger: the keyboard's menu key and a mouse's second button do the same. A browser on a phone
 * would open its own menu under the finger.
 */
export const holdable = (onHold: () => void, _label: string): object => ({
  onContextMenu(event: MenuEvent) {
    event.preventDefault();
    if (event.nativeEvent.pointerType !== 'touch') onHold();
  },
});
