// Letters to the computer's assistant: each gets a session of its own, and its last words are the answer.
import { wait, type Clock } from '../../lib/clock';
import { textOf } from './sessions/session';
import type { SessionBook } from './sessions/session-book';
import type { Turns } from './turns/turns';

interface ErrandsOptions {
  readonly clock: Clock;
  readonly book: SessionBook;
  readonly turns: Turns;
  readonly makeId: (prefix: string) => string;
  readonly workspace: () => string;
}

const LOOK_MS = 300;

export function createErrands({ clock, book, turns, makeId, workspace }: ErrandsOptions) {
  return async (text: string, from: string): Promise<string> => {
    const { id } = book.add({
      id: makeId('ses'),
      title: `${from}：${text.slice(0, 30)}`,
      workspace: workspace(),
      createdAt: clock.wall(),
      model: { providerId: 'dedide', modelId: 'tidewater-3' },
      thinkingLevel: 'high',
    });
    turns.send(id, { text });
    // It may ask the computer's owner something first.
    while (book.get(id)?.busy === true) await wait(clock, LOOK_MS);
    return textOf(book.get(id)?.items.at(-1)) || '这次没有完成。';
  };
}
