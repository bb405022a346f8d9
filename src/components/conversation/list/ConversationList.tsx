// Why this list is our own: an inverted one moves the text under the reader while an answer grows, @shopify/flash-list does not find the
// end of a long answer, and @legendapp/list takes 1.9 times as long to open as the last screen of the same rows without any list.
// This one, in a browser slowed 4 times (`npm run bench conversation`, on a busy machine):
//   3,000 rows stand after 367 ms, 1.15 times that screen; behind an answer of 50 KB after 273 ms
//   a piece of a growing answer costs 24 ms, no more at its end than at its beginning
//   scrolling up 20,000 points: no frame blank or backward; 5 to 78 late in five runs (middle 28), the goal is 12
//   193 elements and 10 MB after all that
import {
  createContext,
  Fragment,
  memo,
  useContext,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
  useSyncExternalStore,
  type ReactNode,
  type Ref,
} from 'react';
import { View } from 'react-native';
import type { ChatRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { clock } from '../../../platform/clock';
import { SeenOnItsWay } from '../../conversation-rows/OwnBubble';
import { RowView, type RowHandlers } from '../../conversation-rows/RowView';
import { UnfoldingRows } from '../../conversation-rows/use-unfolding';
import { createMotion } from '../../ui/motion/create-motion';
import { atRest } from './at-rest';
import type { ConversationItem } from './conversation-items';
import type { HeldScrollRef, ScrollPlace } from './held-scroll';
import { HeldScroll } from './HeldScroll';
import { lookAround, openWindow, toNewest, withRows } from './list-window';
import { createNewestEnd } from './newest-end';

/** How many of the last items may have come just now. */
const NEWEST = 5;
const Arriving = createMotion({ ms: 150, once: true, frames: [{ opacity: 0 }, { opacity: 1 }] });
/** The phone must have let go of the newest end before something opens, or it would hold that. */
const LET_GO_MS = 32;

export interface ConversationListRef {
  toNewest(): void;
}

interface ConversationListProps {
  readonly ref?: Ref<ConversationListRef>;
  readonly rows: readonly ChatRow[];
  readonly handlers: RowHandlers;
  /** The one error that may be tried again. */
  readonly retryableErrorId?: string | null;
  /** The line of what goes on, below the rows. */
  readonly tail?: ReactNode;
  /** Stands above the oldest row, where room is kept for it. */
  readonly aboveOldest?: ReactNode;
  /** What floats over the newest end. */
  readonly endSpace: number;
  /** The reader comes near the oldest row. */
  readonly onOldest: () => void;
  /** Older rows are on their way. */
  readonly isLoadingOlder?: boolean;
  /** Whether the newest end is in sight, whenever that changes. */
  readonly onNewest: (isThere: boolean) => void;
}

interface DrawingTools {
  /** Whether it has come just now, where one follows. */
  readonly arrives: (item: ConversationItem) => boolean;
  readonly handlersOf: (row: ChatRow) => RowHandlers;
  readonly tail: ReactNode;
  readonly heights: Map<string, number>;
}

const Drawing = createContext<DrawingTools>({ arrives: () => false, handlersOf: () => ({}), tail: null, heights: new Map() });

/**
 * The rows of a conversation, the newest at the bottom. Whoever reads there sees what comes; whoever reads elsewhere is left in peace.
 * Another conversation is another list: give it a key.
 */
export function ConversationList({
  ref,
  rows,
  handlers,
  retryableErrorId = null,
  tail = null,
  aboveOldest,
  endSpace,
  onOldest,
  isLoadingOlder = false,
  onNewest,
}: ConversationListProps) {
  const [known, setShown] = useState(() => openWindow(rows, tail !== null));
  const shown = withRows(known, rows, tail !== null);
  if (shown !== known) setShown(shown);
  const { items } = shown.made;
  const isNewest = shown.to === items.length;
  const [heights] = useState(() => new Map<string, number>());

  const scroll = useRef<HeldScrollRef>(null);
  const [end] = useState(() => createNewestEnd(atRest));
  const follows = useSyncExternalStore(end.changed.add, end.isFollowed);
  const isInSight = useSyncExternalStore(end.changed.add, end.isInSight);
  useEffect(() => {
    onNewest(isInSight);
  }, [onNewest, isInSight]);
  useEffect(() => end.watch(() => scroll.current?.toEnd(false)), [end]);

  const place = useRef<ScrollPlace>(undefined);
  const askedAt = useRef<ChatRow>(undefined);
  const [oldest] = rows;
  const lookAgain = (isMoved: boolean) => {
    if (place.current === undefined) return;
    setShown(lookAround(shown, place.current, ({ id }) => heights.get(id)));
    const isAtOldest = shown.start === 0 && shown.from === 0 && place.current.above < place.current.height;
    if (!isAtOldest || (!isMoved && askedAt.current === oldest)) return;
    askedAt.current = oldest;
    onOldest();
  };
  const onMove = (now: ScrollPlace, byReader: boolean) => {
    place.current = now;
    end.moved({ above: now.above, below: isNewest ? now.below : Infinity }, byReader);
    lookAgain(true);
  };
  // What has come in front may be out of sight, or part of a row that was there: then nothing moves.
  const onOlder = useEffectEvent(() => {
    lookAgain(false);
  });
  useEffect(() => {
    if (!isLoadingOlder) onOlder();
  }, [oldest, isLoadingOlder]);

  useImperativeHandle(ref, () => ({
    toNewest() {
      end.follow();
      if (!isNewest) setShown(toNewest(shown));
      scroll.current?.toEnd(isNewest);
    },
  }));
  const [unfolding] = useState(() => ({
    opened: new Set<string>(),
    hold(change: () => void) {
      end.letGo();
      clock.schedule(change, LET_GO_MS);
    },
  }));
  const { onRetryError: _, ...withoutRetry } = handlers;
  const handlersOf = ({ kind, id }: ChatRow) => (kind === 'error' && id !== retryableErrorId ? withoutRetry : handlers);
  const arrives = (item: ConversationItem) =>
    follows &&
    heights.size > 0 &&
    !heights.has(item.id) &&
    items.indexOf(item, -NEWEST) >= 0 &&
    'row' in item &&
    item.row.kind !== 'assistant';
  return (
    <UnfoldingRows value={unfolding}>
      <Drawing value={{ arrives, handlersOf, tail, heights }}>
        <HeldScroll
          ref={scroll}
          end={end}
          onMove={onMove}
          above={aboveOldest === undefined || shown.start + shown.from === 0 ? aboveOldest : null}
          endSpace={endSpace}
        >
          {items.slice(shown.from, shown.to).map((item) => (
            <Item key={item.id} item={item} />
          ))}
        </HeldScroll>
      </Drawing>
    </UnfoldingRows>
  );
}

const Item = memo(function Item({ item }: { readonly item: ConversationItem }) {
  const { arrives, handlersOf, tail, heights } = useContext(Drawing);
  const [Ground] = useState(() => (arrives(item) ? Arriving : Fragment));
  // A message keeps its place when the computer has it.
  const [wasHeld] = useState('row' in item && item.row.kind === 'held');
  const wasSeen = useContext(SeenOnItsWay) || wasHeld;
  return (
    <View
      style={{ paddingTop: item.space }}
      onLayout={({ nativeEvent: { layout } }) => {
        // None in a browser's page that lies behind another one.
        if (layout.height > 0) heights.set(item.id, layout.height);
      }}
    >
      <SeenOnItsWay value={wasSeen}>
        <Ground>{'row' in item ? <RowView row={item.row} part={item.part} handlers={handlersOf(item.row)} /> : tail}</Ground>
      </SeenOnItsWay>
    </View>
  );
});
