// Forty long letters alone on a page, in our list or in the plainest one there is.
import { createRoot } from 'react-dom/client';
import { FlatList, View } from 'react-native';
import { Bubble } from '../../src/components/friend-conversation/Bubble';
import { TalkList } from '../../src/components/friend-conversation/TalkList';
import type { Peer } from '../../src/components/friend-conversation/use-peer';
import { Text } from '../../src/components/ui/Text';
import { conversationRows } from '../../src/features/friends/model/conversation-rows';

const NEWEST = 'the newest';
const peer: Peer = { id: '7', name: 'Mara', shownName: 'Mara', avatar: '', known: null, online: undefined };

/** What the computer answers: letters of so many bytes. */
const answer = (count: number, bytes: number) =>
  Array.from({ length: count }, (_, seq) => ({
    seq,
    direction: 'out',
    text: `${'很长的一封信，'.repeat(bytes / 21)}${seq === count - 1 ? NEWEST : seq}`,
    createdAt: seq + 1,
  }));

function Letters({ letters }: { readonly letters: readonly unknown[] }) {
  const items = conversationRows(letters).flatMap((row) =>
    row.kind === 'text' ? [{ id: row.id, length: row.text?.length ?? 0, content: <Bubble row={row} peer={peer} /> }] : [],
  );
  return <TalkList items={items} endSpace={0} />;
}

const letters = {
  /** Milliseconds from the answer until the end of the newest letter is in sight. */
  async open(count: number, bytes: number, plain: boolean): Promise<number> {
    const place = document.body.appendChild(document.createElement('div'));
    const root = createRoot(place);
    const all = answer(count, bytes);
    const start = performance.now();
    root.render(
      <View style={{ height: 800, width: 390 }}>
        {plain ? (
          <FlatList
            inverted
            data={all.toReversed()}
            keyExtractor={({ seq }) => String(seq)}
            renderItem={({ item }) => <Text>{item.text}</Text>}
          />
        ) : (
          <Letters letters={all} />
        )}
      </View>,
    );
    const isInSight = () => {
      const newest = Array.from(place.querySelectorAll('[dir=auto]')).find((text) => text.textContent.endsWith(NEWEST));
      const bottom = newest?.getBoundingClientRect().bottom ?? 0;
      return bottom > 0 && bottom <= 800;
    };
    while (!isInSight()) await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    const took = performance.now() - start;
    root.unmount();
    place.remove();
    return took;
  },
};
export type LettersPage = typeof letters;
Object.assign(globalThis, { letters });
