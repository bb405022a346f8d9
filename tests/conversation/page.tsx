// A conversation alone on a page, driven from outside through `conversation`.
import { useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { ScrollView, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { createStore } from 'zustand/vanilla';
import { createListeners } from '../../lib/listeners';
import { RowView } from '../../src/components/conversation-rows/RowView';
import { ConversationList } from '../../src/components/conversation/list/ConversationList';
import { AppCoreProvider } from '../../src/components/shell/app-core';
import type { AppCore } from '../../src/features/control-plane/runtime/app-core';
import type { ChatRow } from '../../src/features/control-plane/sessions/model/rows/chat-row';
import { createWriter } from './generate-rows';
import { watchFrames, type SeenFrames } from './watch-frames';

const writer = createWriter(1);
let rows: readonly ChatRow[] = [];
let oldest = 0;
const changed = createListeners<void>();
const show = (next: readonly ChatRow[]) => {
  rows = next;
  changed.tell();
};
/** All that rows ask of it: the computer's clock. */
const core = { store: createStore(() => ({ computerAheadMs: 0 })) } as unknown as AppCore;
const nothing = () => undefined;
const handlers = { onLongPressRow: nothing };

function Conversation({ plain }: { readonly plain: boolean }) {
  const shown = useSyncExternalStore(changed.add, () => rows);
  if (!plain) return <ConversationList rows={shown} handlers={handlers} endSpace={120} onOldest={nothing} onNewest={nothing} />;
  // No list at all: the last screen of the same rows. Less is not possible with them.
  return (
    <ScrollView
      ref={(view) => {
        view?.scrollToEnd({ animated: false });
      }}
      onContentSizeChange={nothing}
      contentContainerStyle={{ paddingHorizontal: 12, paddingBottom: 120 }}
    >
      {shown.slice(-8).map((row) => (
        <View key={row.id} style={{ paddingTop: 12 }}>
          <RowView row={row} handlers={handlers} />
        </View>
      ))}
    </ScrollView>
  );
}

let seen: SeenFrames | undefined;

/** What the reader scrolls. */
const scroller = () => Array.from(document.querySelectorAll('#root *')).find((each) => getComputedStyle(each).overflowY === 'auto');

const conversation = {
  watch(looksAtTexts: boolean): void {
    seen = watchFrames(looksAtTexts);
  },
  seen: () => seen,
  /** This many rows, and a last answer of this length. */
  prepare(count: number, lastLength: number): void {
    rows = Array.from({ length: count }, (_, index) => writer.row(index));
    if (lastLength > 0) rows = [...rows, { kind: 'assistant', id: 't_last', text: writer.answer(lastLength), streaming: false }];
  },
  open(plain: boolean): void {
    const place = document.body.appendChild(document.createElement('div'));
    place.id = 'root';
    createRoot(place).render(
      <SafeAreaProvider
        initialMetrics={{ frame: { x: 0, y: 0, width: 412, height: 800 }, insets: { top: 0, right: 0, bottom: 0, left: 0 } }}
      >
        <View style={{ height: 800, width: 412 }}>
          <AppCoreProvider core={core}>
            <Conversation plain={plain} />
          </AppCoreProvider>
        </View>
      </SafeAreaProvider>,
    );
  },
  /** The last answer grows by pieces, one every so many milliseconds. */
  async stream(length: number, pieces: number, everyMs: number): Promise<void> {
    const text = writer.answer(length);
    const size = Math.ceil(text.length / pieces);
    const before = rows;
    const id = `t_stream${before.length}`;
    for (let piece = 1; piece <= pieces; piece++) {
      show([...before, { kind: 'assistant', id, text: text.slice(0, piece * size), streaming: piece < pieces }]);
      await new Promise((resolve) => setTimeout(resolve, everyMs));
    }
  },
  append(count: number): void {
    show([...rows, ...Array.from({ length: count }, (_, index) => writer.row(rows.length + index))]);
  },
  prepend(count: number): void {
    show([...Array.from({ length: count }, () => writer.row(--oldest)), ...rows]);
  },
  /** The last row goes for a moment, and more comes before the next frame: the browser scrolls by itself. */
  async flicker(): Promise<void> {
    const texts = document.querySelectorAll<HTMLElement>('#root [dir=auto]');
    const last = Array.from(texts).at(-1);
    for (let time = 1; last !== undefined && time < 7; time++) {
      last.style.display = 'none';
      last.getBoundingClientRect();
      last.style.display = '';
      last.style.paddingBottom = `${100 * Math.ceil(time / 2)}px`;
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  },
  /** Settles when the list is there and has not moved for some frames: after a wheel, or a start. */
  async rest(): Promise<void> {
    let place: number | undefined;
    for (let frames = 0; frames < 10;) {
      await new Promise(requestAnimationFrame);
      const now = scroller()?.scrollTop;
      frames = now !== undefined && now === place ? frames + 1 : 0;
      place = now;
    }
  },
  /** A row right above the page turns out to be higher than it was. */
  enlargeAbove(): void {
    const row = Array.from(scroller()?.firstElementChild?.children ?? []).findLast(
      (each) => each.getBoundingClientRect().bottom < 0,
    ) as HTMLElement;
    row.style.paddingBottom = '300px';
  },
};
export type ConversationPage = typeof conversation;
Object.assign(globalThis, { conversation });
