// An app of the grid at home that follows a finger, from the moment it is held to the slot where it is let go. What moves is a copy:
// the app itself waits in its place, out of sight.
import { Animated, PanResponder, type GestureResponderHandlers, type View } from 'react-native';
import { favSlotFromPosition } from '../../features/market/model/grid-slots';

interface GridShape {
  readonly width: number;
  readonly columns: number;
  readonly rowHeight: number;
  readonly slots: number;
}

interface GridDragOptions {
  readonly lifted: (app: Lifted | null) => void;
  readonly move: (id: string, slot: number) => void;
}

export interface Lifted {
  readonly id: string;
  /** From where it was lifted. */
  readonly slot: number;
}

interface Point {
  readonly pageX: number;
  readonly pageY: number;
}

const HOME_MS = 180;

/** Of a slot in the grid. */
export const placeOfSlot = (slot: number, { width, columns, rowHeight }: Omit<GridShape, 'slots'>) => ({
  x: ((slot % columns) * width) / columns,
  y: Math.floor(slot / columns) * rowHeight,
});

export function createGridDrag({ lifted, move }: GridDragOptions) {
  const offset = new Animated.ValueXY();
  let held: (Lifted & { readonly from: Point; to: Point; isFollowing: boolean }) | null = null;
  let grid: View | null = null;
  let focused: { focus(): void } | null = null;
  let shape: GridShape | null = null;
  /** Of the grid in the window; null until it is measured. */
  let corner: { readonly x: number; readonly y: number } | null = null;

  const lift = (id: string, slot: number, { pageX, pageY }: Point) => {
    const point = { pageX, pageY };
    held = { id, slot, from: point, to: point, isFollowing: false };
    corner = null;
    offset.stopAnimation();
    offset.setValue({ x: 0, y: 0 });
    grid?.measureInWindow((x, y) => {
      corner = { x, y };
    });
    lifted({ id, slot });
  };
  const drop = (counts: boolean) => {
    if (held === null || shape === null) return;
    const { id, slot, to } = held;
    held = null;
    const next = (counts && corner !== null ? favSlotFromPosition(to.pageX - corner.x, to.pageY - corner.y, shape) : null) ?? slot;
    if (next !== slot) move(id, next);
    const [from, home] = [placeOfSlot(slot, shape), placeOfSlot(next, shape)];
    const toValue = { x: home.x - from.x, y: home.y - from.y };
    Animated.timing(offset, { toValue, duration: HOME_MS, useNativeDriver: false }).start(({ finished }) => {
      if (finished && held === null) lifted(null);
    });
  };

  /** The touch is kept once it is taken: neither the page nor the history may have it. */
  const following: Parameters<typeof PanResponder.create>[0] = {
    onPanResponderGrant() {
      if (held !== null) held.isFollowing = true;
    },
    onPanResponderMove({ nativeEvent: { pageX, pageY } }) {
      if (held === null) return;
      held.to = { pageX, pageY };
      offset.setValue({ x: pageX - held.from.pageX, y: pageY - held.from.pageY });
    },
    onPanResponderTerminationRequest: () => false,
    onShouldBlockNativeResponder: () => true,
    onPanResponderRelease() {
      drop(true);
    },
    onPanResponderTerminate() {
      drop(false);
    },
  };

  return {
    offset,
    lift,
    attach(view: View | null) {
      grid = view;
    },
    /** After each drawing. */
    reshape(next: GridShape) {
      shape = next;
      focused?.focus();
      focused = null;
    },
    /** An app that the keyboard moves would lose it with its old place. */
    keepFocus(on: { focus(): void }) {
      focused = on;
    },
    /** It was held and let go without moving: nobody else hears of that. */
    release() {
      if (held?.isFollowing === false) drop(false);
    },
    /** Around all apps: one that was held is followed from its first move on. */
    touches: PanResponder.create({
      ...following,
      onMoveShouldSetPanResponderCapture() {
        if (held === null || held.isFollowing) return false;
        held.isFollowing = true;
        return true;
      },
    }).panHandlers,
    /** Around each of them while they are arranged: it moves from the first touch on. */
    touchesOf: (id: string, slot: number): GestureResponderHandlers =>
      PanResponder.create({
        ...following,
        onStartShouldSetPanResponderCapture: () => true,
        onPanResponderGrant({ nativeEvent }) {
          lift(id, slot, nativeEvent);
          if (held !== null) held.isFollowing = true;
        },
      }).panHandlers,
  };
}

export type GridDrag = ReturnType<typeof createGridDrag>;
