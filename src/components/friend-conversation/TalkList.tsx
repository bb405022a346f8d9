import { useEffect, useImperativeHandle, useRef, useState, type ReactNode, type Ref } from 'react';
import { View } from 'react-native';
import { atRest } from '../conversation/list/at-rest';
import type { HeldScrollRef } from '../conversation/list/held-scroll';
import { HeldScroll } from '../conversation/list/HeldScroll';
import { createNewestEnd } from '../conversation/list/newest-end';

export interface TalkItem {
  readonly id: string;
  /** How many letters it shows: long ones take long to lay out. */
  readonly length: number;
  readonly content: ReactNode;
}

export interface TalkListRef {
  toNewest(): void;
}

interface TalkListProps {
  readonly ref?: Ref<TalkListRef>;
  /** Oldest first. */
  readonly items: readonly TalkItem[];
  /** Keeps room above the oldest. */
  readonly above?: ReactNode;
  readonly endSpace: number;
}

/** About a screen of text, and so many rows when they are short. */
const SCREEN_LETTERS = 700;
const SCREEN_ROWS = 10;
/** How much is to stand above what is in sight. */
const AHEAD = 900;

/** The first of those that fill a screen and end before `end`. */
function screenBefore(items: readonly TalkItem[], end: number): number {
  let first = end;
  for (let letters = 0; first > 0 && end - first < SCREEN_ROWS && letters < SCREEN_LETTERS; first--)
    letters += items[first - 1]?.length ?? 0;
  return first;
}

/** The newest at the bottom and at once; older ones join in front when somebody comes near them. */
export function TalkList({ ref, items, above, endSpace }: TalkListProps) {
  const [end] = useState(() => createNewestEnd(atRest));
  const scroll = useRef<HeldScrollRef>(null);
  const [firstId, setFirstId] = useState(() => items[screenBefore(items, items.length)]?.id);
  // Once the first item has gone, the list begins with what there is. It always fills a screen.
  const first = Math.min(
    Math.max(
      items.findIndex(({ id }) => id === firstId),
      0,
    ),
    screenBefore(items, items.length),
  );
  useEffect(() => end.watch(() => scroll.current?.toEnd(false)), [end]);
  useImperativeHandle(ref, () => ({
    toNewest() {
      end.follow();
      scroll.current?.toEnd(true);
    },
  }));
  return (
    <HeldScroll
      ref={scroll}
      end={end}
      above={above}
      endSpace={endSpace}
      onMove={(place, byReader) => {
        end.moved(place, byReader);
        if (place.above < AHEAD && first > 0) setFirstId(items[screenBefore(items, first)]?.id);
      }}
    >
      {items.slice(first).map(({ id, content }) => (
        <View key={id} style={GAP}>
          {content}
        </View>
      ))}
    </HeldScroll>
  );
}

const GAP = { paddingTop: 12 } as const;
