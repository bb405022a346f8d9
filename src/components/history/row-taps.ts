// Tells a tap on a row from a finger that began elsewhere, slid away, or came down while the list was another one.
//
// The clicks of a browser and the presses of a screen reader carry no touches: where rows can be tapped at all, they count.

interface Touch {
  readonly pageX: number;
  readonly identifier: number | string;
}

export interface TouchEvent {
  readonly nativeEvent: { readonly touches?: ArrayLike<Touch>; readonly changedTouches?: ArrayLike<Touch> };
}

/** How far a finger may move sideways, in layout units. */
const STILL = 10;

function rowPoint({ nativeEvent }: TouchEvent, changed: boolean): { readonly x: number; readonly id: number } | null {
  const [touch, ...others] = Array.from((changed ? nativeEvent.changedTouches : nativeEvent.touches) ?? []);
  if (touch === undefined || others.length > 0) return null;
  const [x, id] = [touch.pageX, Number(touch.identifier)];
  return Number.isFinite(x) && Number.isInteger(id) && id >= 0 ? { x, id } : null;
}

/** `rowTapScope` names the list as it is now; null while nothing in it can be tapped. */
export function createRowTaps(rowTapScope: () => string | null) {
  let tap: { readonly key: string; readonly x: number; readonly id: number; readonly scope: string } | null = null;
  return {
    beginRowTap(key: string, event: TouchEvent): void {
      const [point, scope] = [rowPoint(event, false), rowTapScope()];
      tap = point === null || scope === null ? null : { key, scope, ...point };
    },
    endRowTap(key: string): void {
      if (tap?.key === key) tap = null;
    },
    /** Asked on the press, which comes before the touch ends. */
    allowRowTap(key: string, event: TouchEvent): boolean {
      const scope = rowTapScope();
      if (scope === null) return false;
      const { touches, changedTouches } = event.nativeEvent;
      if ((touches?.length ?? 0) + (changedTouches?.length ?? 0) === 0) return true;
      const point = rowPoint(event, true);
      if (point === null || tap?.key !== key || tap.id !== point.id || tap.scope !== scope) return false;
      return Math.abs(point.x - tap.x) <= STILL;
    },
  };
}

export type RowTaps = ReturnType<typeof createRowTaps>;
