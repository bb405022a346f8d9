// Where the favourite apps stand on the home page: each on the slot that the user has given it.
import { entryOf } from '../../../../lib/records';
import {
  addFavoriteToLayout,
  type FavoriteLayout,
  placeAtEmptySlot,
  removeFavoriteFromLayout,
  swapLayoutSlots,
} from '../../control-plane/storage/model/favorite-layout';

/** Nobody but favourites has a slot, and each of them has one. */
export function layoutOf(ids: readonly string[], layout: FavoriteLayout): FavoriteLayout {
  const left = Object.keys(layout).filter((id) => !ids.includes(id));
  return ids.reduce(addFavoriteToLayout, left.reduce(removeFavoriteFromLayout, layout));
}

/** Who stands there already takes the place that becomes free. */
export function moveToSlot(layout: FavoriteLayout, id: string, slot: number): FavoriteLayout {
  const other = Object.keys(layout).find((each) => each !== id && layout[each] === slot);
  return other === undefined ? placeAtEmptySlot(layout, id, slot) : swapLayoutSlots(layout, id, other);
}

/** By slot, the apps that can be shown. Two that claim one slot both get a place. */
export function appsBySlot(ids: readonly string[], layout: FavoriteLayout): ReadonlyMap<number, string> {
  const taken = new Map<number, string>();
  for (const id of ids) {
    const slot = entryOf(layout, id);
    if (slot !== undefined && !taken.has(slot)) taken.set(slot, id);
  }
  const placed = new Set(taken.values());
  let free = 0;
  for (const id of ids) {
    if (placed.has(id)) continue;
    while (taken.has(free)) free++;
    taken.set(free, id);
  }
  return taken;
}

/** Every row up to the last app, and an empty one below for what is moved there. */
export const slotCount = (bySlot: ReadonlyMap<number, string>, columns: number): number =>
  bySlot.size === 0 ? 0 : (Math.floor(Math.max(...bySlot.keys()) / columns) + 2) * columns;

const LEAST_COLUMN = 76;

export const gridColumns = (width: number): number => (width > 0 ? Math.max(1, Math.floor(width / LEAST_COLUMN)) : 4);

interface Grid {
  readonly width: number;
  readonly rowHeight: number;
  readonly slots: number;
}

/** The slot under a finger, from the grid's upper left corner; null to the left of it and above. */
export function favSlotFromPosition(x: number, y: number, { width, rowHeight, slots }: Grid): number | null {
  if (x < 0 || y < 0 || width <= 0 || rowHeight <= 0 || slots === 0) return null;
  const columns = gridColumns(width);
  const column = Math.min(Math.floor((x * columns) / width), columns - 1);
  return Math.min(Math.floor(y / rowHeight) * columns + column, slots - 1);
}
