// A swipe that begins at a side of the window. It is fed with points, so that it can be played without a screen.

interface TouchPoint {
  readonly pageX: number;
  readonly pageY: number;
}

export interface EdgeGestureOptions {
  /** Names what the swipe would act on; null while there is nothing. A swipe ends without effect when the name changes. */
  readonly owner: () => string | null;
  readonly side: 'left' | 'right' | 'both';
  /** Of the window. */
  readonly width: () => number;
  /** Whether it takes effect as soon as it is long enough, or when the finger lifts. */
  readonly completion: 'move' | 'release';
  /** How many times longer than high a swipe has to be. */
  readonly horizontalRatio: number;
  readonly commit: () => void;
}

const NATIVE_EDGE_WIDTH = 24;
const shortestSwipe = 56;

export function createNativeEdgeGesture({ owner, side, width, completion, horizontalRatio, commit }: EdgeGestureOptions) {
  let swipe: { readonly owner: string; readonly from: TouchPoint; readonly inward: 1 | -1; to: TouchPoint } | null = null;
  /** This touch has had its effect, or has none. */
  let spent = false;

  const begin = (from: TouchPoint) => {
    const name = owner();
    const left = side !== 'right' && from.pageX <= NATIVE_EDGE_WIDTH;
    const right = side !== 'left' && from.pageX >= width() - NATIVE_EDGE_WIDTH;
    if (name === null || !(left || right)) spent = true;
    else swipe = { owner: name, from, to: from, inward: left ? 1 : -1 };
  };
  const drop = () => {
    swipe = null;
    spent = true;
  };
  const isLongEnough = () => {
    if (swipe === null) return false;
    const { from, to, inward } = swipe;
    const travel = (to.pageX - from.pageX) * inward;
    return travel >= shortestSwipe && travel > horizontalRatio * Math.abs(to.pageY - from.pageY);
  };
  const checkOwner = () => {
    if (swipe !== null && owner() !== swipe.owner) drop();
  };
  const cancel = () => {
    swipe = null;
    spent = false;
  };

  return {
    checkOwner,
    cancel,
    observe(point: TouchPoint) {
      checkOwner();
      if (spent) return;
      if (swipe === null) begin(point);
      else swipe.to = point;
      if (completion === 'release' || !isLongEnough()) return;
      drop();
      commit();
    },
    end() {
      checkOwner();
      const done = isLongEnough();
      cancel();
      if (done) commit();
    },
  };
}

export type EdgeGesture = ReturnType<typeof createNativeEdgeGesture>;
