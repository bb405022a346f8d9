// Finds the picture that an answer names by its path on the computer, also when an older message made it than those on screen: the
// session's messages are read backwards, in pages, until every picture that is looked for is found or the beginning is reached.
import { startJob } from '../../../../lib/job';
import { fieldsOf } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { failureCode } from '../clients/model/failure-code';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { holdsMessage, NO_HISTORY, pictureIn, withPage, type PictureHistory, type PictureReference } from './model/picture-history';
import type { RegisteredImage } from './model/projection/session-records';
import { directoryOf } from './model/state/conversation';

const PAGE_SIZE = 100;
/** Sessions whose history is remembered. */
const MOST_HISTORIES = 8;

interface Search {
  readonly owner: string | null;
  history: PictureHistory;
  /** One read after another. */
  turn: Promise<unknown>;
}

export function createPictures({ cacheOwner, read }: Core, ask: Ask<'computer'>) {
  /** The one begun first leaves first. */
  const searches = new Map<string, Search>();

  const searchOf = (sessionId: string, generation: string): Search => {
    const owner = cacheOwner();
    const key = JSON.stringify([owner, sessionId, generation]);
    const known = searches.get(key);
    if (known !== undefined) return known;
    const search: Search = { owner, history: NO_HISTORY, turn: Promise.resolve() };
    searches.set(key, search);
    for (const first of searches.keys()) {
      if (searches.size <= MOST_HISTORIES) break;
      searches.delete(first);
    }
    return search;
  };

  const readPage = async (sessionId: string, search: Search, cursor: string | undefined) => {
    const job = startJob(() => cacheOwner() === search.owner, 'image.history_disposed');
    const options = { limit: PAGE_SIZE, ...(cursor === undefined ? {} : { cursor }) };
    const directory = directoryOf(read(), sessionId);
    const readOnce = () => ask.computer.read((_, at) => at(directory).loadMessages(sessionId, options));
    const page = fieldsOf(job.take(await lastingRead(readOnce, () => !job.isCurrent())));
    search.history = withPage(search.history, page, cursor === undefined);
  };

  const find = async (sessionId: string, search: Search, reference: PictureReference): Promise<RegisteredImage | undefined> => {
    let mayBeNew = true;
    let mayBeStale = true;
    const asked = new Set<string>();
    for (;;) {
      const { history } = search;
      const found = pictureIn(history, reference);
      if (found !== undefined) return found;
      // A message that nobody knows may have come since.
      const isHead = !history.isLoaded || (mayBeNew && !holdsMessage(history, reference));
      if (isHead) mayBeNew = false;
      const cursor = isHead ? undefined : history.cursor;
      if (!isHead && (cursor === undefined || asked.has(cursor))) return undefined;
      if (cursor !== undefined) asked.add(cursor);
      try {
        await readPage(sessionId, search, cursor);
      } catch (error) {
        if (!mayBeStale || failureCode(error)?.includes('stale_cursor') !== true) throw error;
        mayBeStale = false;
        search.history = NO_HISTORY;
        asked.clear();
      }
    }
  };

  return {
    /** Undefined when the computer has no such picture; fails when nobody can say. `generation`: of the session's history. */
    loadRegisteredImageReference(sessionId: string, reference: PictureReference, generation = ''): Promise<RegisteredImage | undefined> {
      const search = searchOf(sessionId, generation);
      const result = search.turn.then(() => find(sessionId, search, reference));
      search.turn = result.catch(() => undefined);
      return result;
    },
  };
}
