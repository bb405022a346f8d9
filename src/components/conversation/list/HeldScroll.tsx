import { Children, useImperativeHandle, useRef, useSyncExternalStore } from 'react';
import { ScrollView, View } from 'react-native';
import { clock } from '../../../platform/clock';
import type { HeldScrollProps } from './held-scroll';
import { useHeldScrollStyles } from './use-held-scroll-styles';

/** How long after something has changed its size the phone may still move it. */
const SETTLES_MS = 300;

/** The phone holds a child in place by itself. While the end is followed, that child is the space there. */
export function HeldScroll({ ref, end, onMove, above, endSpace, children }: HeldScrollProps) {
  const styles = useHeldScrollStyles();
  const first = above === undefined ? 0 : 1;
  const follows = useSyncExternalStore(end.changed.add, end.isFollowed);
  const scroller = useRef<ScrollView>(null);
  const known = useRef({ offset: 0, content: 0, height: 0 });
  const changedAt = useRef(0);
  /** A finger moves it, or has set it going. */
  const isPushed = useRef(false);
  const push = (now: boolean) => () => {
    isPushed.current = now;
  };
  useImperativeHandle(ref, () => ({
    toEnd(animated) {
      scroller.current?.scrollToEnd({ animated });
    },
  }));
  const tell = (change: Partial<typeof known.current>, scrolled: boolean) => {
    const before = known.current;
    const { offset, content, height } = (known.current = { ...before, ...change });
    const now = clock.monotonic();
    if (content !== before.content || height !== before.height) changedAt.current = now;
    if (!scrolled && end.isFollowed()) scroller.current?.scrollToEnd({ animated: false });
    // A screen reader moves it without a finger.
    const byReader = scrolled && (isPushed.current || now - changedAt.current > SETTLES_MS);
    onMove({ above: offset, below: content - height - offset, height }, byReader);
  };
  return (
    <ScrollView
      ref={scroller}
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={16}
      maintainVisibleContentPosition={{ minIndexForVisible: follows ? first + Children.count(children) : first }}
      onScrollBeginDrag={() => {
        isPushed.current = true;
        end.touched();
      }}
      onScrollEndDrag={push(false)}
      onMomentumScrollBegin={push(true)}
      onMomentumScrollEnd={push(false)}
      onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
        tell({ offset: contentOffset.y, content: contentSize.height, height: layoutMeasurement.height }, true);
      }}
      onLayout={({ nativeEvent }) => {
        tell({ height: nativeEvent.layout.height }, false);
      }}
      onContentSizeChange={(_width, content) => {
        tell({ content }, false);
      }}
      style={styles.view}
      contentContainerStyle={styles.content}
    >
      {above !== undefined && <View style={styles.above}>{above}</View>}
      {children}
      <View style={{ height: endSpace }} />
    </ScrollView>
  );
}
