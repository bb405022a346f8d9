import { useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { ScrollView, View } from 'react-native';
import type { HeldScrollProps } from './held-scroll';
import { createPlaceKeeper, type PlaceKeeper } from './place-keeper.web';
import { useHeldScrollStyles } from './use-held-scroll-styles';

/** What the phone does by itself is done here before the browser paints. */
export function HeldScroll({ ref, end, onMove, above, endSpace, children }: HeldScrollProps) {
  const styles = useHeldScrollStyles();
  const scroller = useRef<ScrollView>(null);
  const keeper = useRef<PlaceKeeper>(undefined);
  const first = above === undefined ? 0 : 1;
  useImperativeHandle(ref, () => ({
    toEnd(animated) {
      scroller.current?.scrollToEnd({ animated });
    },
  }));
  useLayoutEffect(() => {
    const view = scroller.current;
    if (view === null) return undefined;
    keeper.current = createPlaceKeeper(view.getScrollableNode() as HTMLElement, view.getInnerViewNode() as HTMLElement, end, first);
    return keeper.current.stop;
  }, [end, first]);
  useLayoutEffect(() => {
    keeper.current?.hold(onMove);
  });
  return (
    <ScrollView ref={scroller} style={styles.view} contentContainerStyle={styles.content}>
      {above !== undefined && <View style={styles.above}>{above}</View>}
      {children}
      <View style={{ height: endSpace }} />
    </ScrollView>
  );
}
