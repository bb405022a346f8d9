// Where the favourite apps stand: app id to slot. Every change answers a copy, or the very same layout when nothing changes.
import { entryOf, withEntry, withoutEntry } from '../../../../../lib/records';

export type FavoriteLayout = Readonly<Record<string, number>>;

export function firstEmptySlot(layout: FavoriteLayout): number {
  const taken = new Set(Object.values(layout));
  let slot = 0;
  while (taken.has(slot)) slot++;
  return slot;
}

export function addFavoriteToLayout(layout: FavoriteLayout, id: string): FavoriteLayout {
  return id === '' || entryOf(layout, id) !== undefined ? layout : withEntry(layout, id, firstEmptySlot(layout));
}

export const removeFavoriteFromLayout = (layout: FavoriteLayout, id: string): FavoriteLayout => withoutEntry(layout, id);

export function swapLayoutSlots(layout: FavoriteLayout, a: string, b: string): FavoriteLayout {
  const [slotA, slotB] = [entryOf(layout, a), entryOf(layout, b)];
  if (slotA === undefined || slotB === undefined || slotA === slotB) return layout;
  return withEntry(withEntry(layout, a, slotB), b, slotA);
}

export function placeAtEmptySlot(layout: FavoriteLayout, id: string, slot: number): FavoriteLayout {
  const isTaken = Object.entries(layout).some(([other, held]) => other !== id && held === slot);
  return entryOf(layout, id) === undefined || slot < 0 || isTaken ? layout : withEntry(layout, id, slot);
}
