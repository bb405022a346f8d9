/** For what can be held: a browser on a phone would open its own menu under the finger. */
export const holdable = {
  onContextMenu(event: { preventDefault(): void }) {
    event.preventDefault();
  },
};
