import { useState } from 'react';
import type { GestureResponderEvent } from 'react-native';
import { clock } from '../../platform/clock';
import { HOLD_MS } from '../market/hold-time';

/** A finger that goes so far wants something else. */
const FAR = 10;

function createHold() {
  let stop: () => void = () => undefined;
  let from = { pageX: 0, pageY: 0 };
  let wasHeld = false;
  return {
    wasHeld: () => wasHeld,
    begin({ nativeEvent: { pageX, pageY } }: GestureResponderEvent, hold: () => void) {
      stop();
      from = { pageX, pageY };
      wasHeld = false;
      stop = clock.schedule(() => {
        wasHeld = true;
        hold();
      }, HOLD_MS);
    },
    move({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
      if (Math.hypot(pageX - from.pageX, pageY - from.pageY) > FAR) stop();
    },
    end() {
      stop();
    },
  };
}

/** For words within a text that can be pressed and held. In a browser only buttons know of holding; the menu's key does it, too. */
export function useTextHold(press: () => void, hold: () => void) {
  const [holding] = useState(createHold);
  return {
    onPress() {
      if (!holding.wasHeld()) press();
    },
    // What lies around it has a hold of its own.
    onStartShouldSetResponder: () => true,
    onResponderGrant(event: GestureResponderEvent) {
      holding.begin(event, hold);
    },
    onResponderMove: holding.move,
    onResponderRelease: holding.end,
    onResponderTerminate: holding.end,
    onContextMenu(event: { preventDefault(): void }) {
      event.preventDefault();
      holding.end();
      if (!holding.wasHeld()) hold();
    },
  };
}
