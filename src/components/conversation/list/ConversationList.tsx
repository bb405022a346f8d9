import {
  createContext,
  Fragment,
  memo,
  useContext,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
  type ReactNode,
  type Ref,
} from 'react';
import { View } from 'react-native';
import type { ChatRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { clock } from '../../../platform/clock';
import { SeenOnItsWay } from '../../conversation-rows/OwnBubble';
import { RowView, type RowHandlers } from '../../conversation-rows/RowView';
import { UnfoldingRows } from '../../conversation-rows/use-unfolding';
import { createMotion } from '../../ui/create-motion';
import { conversationItems, NO_ITEMS, type ConversationItem } from './conversation-items';
import type { HeldScrollRef, ScrollPlace } from './held-scroll';
import { HeldScroll } from './HeldScroll';
import { FIRST_ITEMS, firstScreen, nextWindow } from './list-window';

/** Whoever rests within these many points of the newest end follows it. */
const NEAR = 80;
const REST_MS = 300;
const FIRST_ROWS = 40;
const firstOf = (rows: readonly ChatRow[]) => (rows.at(-FIRST_ROWS) ?? rows[0])?.id;
/** So many of the last items may have come just now. */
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
  /** What floats over the newest end. */
  readonly endSpace: number;
  /** The reader comes near the oldest row. */
  readonly onOldest: () => void;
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
  endSpace,
  onOldest,
  onNewest,
}: ConversationListProps) {
  // Even to know what older rows are made of takes time that nobody has when a conversation opens.
  const [oldest, setOldest] = useState(() => firstOf(rows));
  const start = Math.max(
    0,
    rows.findLastIndex(({ id }) => id === oldest),
  );
  // The first rows may have been too few.
  if (start > 0 && rows.length - start < FIRST_ROWS) setOldest(firstOf(rows));
  const items = useItems(rows, start, tail !== null);
  const scroll = useRef<HeldScrollRef>(null);
  const [heights] = useState(() => new Map<string, number>());
  // By their ids, as older rows join in front. No last one: up to the newest.
  const newest = () => ({ first: items[firstScreen(items)]?.id });
  const [ends, setEnds] = useState<{ readonly first?: string | undefined; readonly last?: string | undefined }>(newest);
  const to = ends.last === undefined ? items.length : items.findLastIndex(({ id }) => id === ends.last) + 1 || items.length;
  const known = ends.first === undefined ? -1 : items.findLastIndex(({ id }) => id === ends.first);
  const from = known < 0 ? Math.max(0, to - FIRST_ITEMS) : known;

  const [follows, setFollows] = useState(true);
  const last = useRef<ScrollPlace>({ above: 0, below: 0, height: 0 });
  const cancelRest = useRef<() => void>(undefined);
  useEffect(() => () => cancelRest.current?.(), []);

  const onMove = (place: ScrollPlace, scrolled: boolean): boolean => {
    const window = nextWindow({ from, to }, items, place, (index) => heights.get(items[index]?.id ?? ''));
    if (window.from !== from || window.to !== to)
      setEnds({ first: items[window.from]?.id, last: window.to === items.length ? undefined : items[window.to - 1]?.id });
    if (window.from < FIRST_ITEMS && start > 0) setOldest(rows[Math.max(0, start - FIRST_ROWS)]?.id);
    if (from === 0 && start === 0 && place.above < place.height) onOldest();
    if (follows && !scrolled) return true;
    const below = to === items.length ? place.below : Infinity;
    const isLeaving = below > last.current.below + 1;
    const stays = scrolled && !isLeaving && (follows || below < 1);
    setFollows(stays);
    last.current = { ...place, below };
    onNewest(below <= NEAR);
    cancelRest.current?.();
    cancelRest.current = clock.schedule(() => {
      if (below <= NEAR) setFollows(true);
    }, REST_MS);
    return stays;
  };
  useImperativeHandle(ref, () => ({
    toNewest() {
      setFollows(true);
      if (to !== items.length) setEnds(newest());
      else scroll.current?.toEnd(true);
    },
  }));
  const [unfolding] = useState(() => ({
    opened: new Set<string>(),
    hold(change: () => void) {
      cancelRest.current?.();
      setFollows(false);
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
        <HeldScroll ref={scroll} follows={follows} onMove={onMove} endSpace={endSpace}>
          {items.slice(from, to).map((item) => (
            <Item key={item.id} item={item} />
          ))}
        </HeldScroll>
      </Drawing>
    </UnfoldingRows>
  );
}

function useItems(rows: readonly ChatRow[], start: number, hasTail: boolean): readonly ConversationItem[] {
  const [known, setKnown] = useState(() => ({ rows, start, hasTail, made: conversationItems(rows.slice(start), hasTail, NO_ITEMS) }));
  if (known.rows === rows && known.start === start && known.hasTail === hasTail) return known.made.items;
  const made = conversationItems(rows.slice(start), hasTail, known.made);
  setKnown({ rows, start, hasTail, made });
  return made.items;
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
      onLayout={({ nativeEvent }) => {
        heights.set(item.id, nativeEvent.layout.height);
      }}
    >
      <SeenOnItsWay value={wasSeen}>
        <Ground>{'row' in item ? <RowView row={item.row} part={item.part} handlers={handlersOf(item.row)} /> : tail}</Ground>
      </SeenOnItsWay>
    </View>
  );
});
