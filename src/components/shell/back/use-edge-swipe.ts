import { useMemo } from 'react';
import { PanResponder, type ViewProps } from 'react-native';

const EDGE = 24;
const BEGUN = 10;
const FAR = 48;
const always = () => true;

/**
 * A finger that comes in from the left edge leads back, once, unless something else wants the touch. `edge`: how far inside it may begin.
 * `isFree` is asked at every move: false while something else follows the finger.
 */
export function useEdgeSwipe(back: () => void, edge = EDGE, isFree = always): ViewProps {
  return useMemo(() => {
    let isDone = false;
    return PanResponder.create({
      onMoveShouldSetPanResponderCapture: (_event, { moveX, dx, dy }) => moveX - dx <= edge && dx > BEGUN && dx > Math.abs(dy) && isFree(),
      onPanResponderGrant() {
        isDone = false;
      },
      onPanResponderMove(_event, { dx }) {
        if (isDone || dx <= FAR) return;
        isDone = true;
        back();
      },
    }).panHandlers;
  }, [back, edge, isFree]);
}
