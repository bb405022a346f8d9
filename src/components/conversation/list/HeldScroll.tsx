import { Children, useImperativeHandle, useRef } from 'react';
import { ScrollView, View } from 'react-native';
import type { HeldScrollProps, ScrollPlace } from './held-scroll';
import { useHeldScrollStyles } from './use-held-scroll-styles';

/** The phone holds a child in place by itself. While the list follows, that child is the space at its end. */
export function HeldScroll({ ref, follows, onMove, endSpace, children }: HeldScrollProps) {
  const styles = useHeldScrollStyles();
  const scroller = useRef<ScrollView>(null);
  const known = useRef({ offset: 0, content: 0, height: 0 });
  useImperativeHandle(ref, () => ({
    toEnd(animated) {
      scroller.current?.scrollToEnd({ animated });
    },
  }));
  const tell = (change: Partial<typeof known.current>, scrolled: boolean) => {
    const { offset, content, height } = Object.assign(known.current, change);
    const place: ScrollPlace = { above: offset, below: content - height - offset, height };
    onMove(place, scrolled);
  };
  return (
    <ScrollView
      ref={scroller}
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={16}
      maintainVisibleContentPosition={{ minIndexForVisible: follows ? Children.count(children) : 0 }}
      onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
        tell({ offset: contentOffset.y, content: contentSize.height, height: layoutMeasurement.height }, true);
      }}
      onLayout={({ nativeEvent }) => {
        if (follows) scroller.current?.scrollToEnd({ animated: false });
        tell({ height: nativeEvent.layout.height }, false);
      }}
      onContentSizeChange={(_width, content) => {
        if (follows) scroller.current?.scrollToEnd({ animated: false });
        tell({ content }, false);
      }}
      style={styles.view}
      contentContainerStyle={styles.content}
    >
      {children}
      <View style={{ height: endSpace }} />
    </ScrollView>
  );
}
