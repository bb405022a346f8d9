// One tile of the grid at home that follows a finger, from the moment it is held to the slot where it is let go.
import { Animated, PanResponder, type GestureResponderHandlers, type View } from 'react-native';
import { clock } from '../../platform/clock';
import { slotAt } from '../../features/market/model/grid-slots';

interface GridShape {
  readonly width: number;
  readonly columns: number;
  readonly rowHeight: number;
  readonly slots: number;
}

interface GridDragOptions {
  /** Now any touch of a tile moves it. */
  readonly isArranging: () => boolean;
  readonly lifted: (id: string | null) => void;
  readonly move: (id: string, slot: number) => void;
}

interface Point {
  readonly pageX: number;
  readonly pageY: number;
}

const HOME_MS = 180;
const LONGEST_FLIGHT_MS = 300;

export function createGridDrag({ isArranging, lifted, move }: GridDragOptions) {
  const offset = new Animated.ValueXY();
  let held: { readonly id: string; readonly slot: number; readonly from: Point; to: Point; isFollowing: boolean } | null = null;
  let grid: View | null = null;
  let shape: GridShape | null = null;
  /** Of the grid in the window; null until it is measured. */
  let corner: { readonly x: number; readonly y: number } | null = null;
  /** Let go, and on its way to this slot. */
  let landing: { readonly id: string; readonly from: number; readonly to: number } | null = null;

  const settle = () => {
    landing = null;
    Animated.timing(offset, { toValue: { x: 0, y: 0 }, duration: HOME_MS, useNativeDriver: false }).start(({ finished }) => {
      if (finished && held === null) lifted(null);
    });
  };
  const lift = (id: string, slot: number, { pageX, pageY }: Point) => {
    const point = { pageX, pageY };
    held = { id, slot, from: point, to: point, isFollowing: false };
    landing = null;
    corner = null;
    offset.stopAnimation();
    offset.setValue({ x: 0, y: 0 });
    grid?.measureInWindow((x, y) => {
      corner = { x, y };
    });
    lifted(id);
  };
  const follow = ({ pageX, pageY }: Point) => {
    if (held === null) return;
    held.to = { pageX, pageY };
    offset.setValue({ x: pageX - held.from.pageX, y: pageY - held.from.pageY });
  };
  const drop = (counts: boolean) => {
    if (held === null) return;
    const { id, slot, to } = held;
    held = null;
    const next = counts && corner !== null && shape !== null ? slotAt(to.pageX - corner.x, to.pageY - corner.y, shape) : null;
    if (next === null || next === slot) {
      settle();
      return;
    }
    const flight = { id, from: slot, to: next };
    landing = flight;
    move(id, next);
    // Its place may have gone meanwhile.
    clock.schedule(() => {
      if (landing === flight) settle();
    }, LONGEST_FLIGHT_MS);
  };

  return {
    offset,
    lift,
    attach(view: View | null) {
      grid = view;
    },
    reshape(next: GridShape) {
      shape = next;
    },
    /** The tile now stands in its new cell: from there it has the rest of the way to go. */
    landed(id: string, slot: number) {
      if (landing === null || landing.id !== id || landing.to !== slot || shape === null) return;
      const { columns, width, rowHeight } = shape;
      const { from, to } = landing;
      const right = (((to % columns) - (from % columns)) * width) / columns;
      const down = (Math.floor(to / columns) - Math.floor(from / columns)) * rowHeight;
      offset.stopAnimation(({ x, y }) => {
        offset.setValue({ x: x - right, y: y - down });
        settle();
      });
    },
    /** It was held and let go without moving: nobody else hears of that. */
    release() {
      if (held?.isFollowing === false) drop(false);
    },
    /** Around a tile. The touch is kept once it is taken: neither the page nor the history may have it. */
    handlersOf: (id: string, slot: number): GestureResponderHandlers =>
      PanResponder.create({
        onStartShouldSetPanResponderCapture: isArranging,
        onMoveShouldSetPanResponderCapture() {
          if (held === null || held.id !== id) return false;
          held.isFollowing = true;
          return true;
        },
        onPanResponderGrant({ nativeEvent }) {
          if (held === null) lift(id, slot, nativeEvent);
          if (held !== null) held.isFollowing = true;
        },
        onPanResponderMove({ nativeEvent }) {
          follow(nativeEvent);
        },
        onPanResponderTerminationRequest: () => false,
        onShouldBlockNativeResponder: () => true,
        onPanResponderRelease() {
          drop(true);
        },
        onPanResponderTerminate() {
          drop(false);
        },
      }).panHandlers,
  };
}

export type GridDrag = ReturnType<typeof createGridDrag>;
