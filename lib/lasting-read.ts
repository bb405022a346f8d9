import { isAbort } from './coded-error';

/** The user can open another session only so often in a few seconds. */
const MOST_TRIES = 5;

/** Reads end when another session is opened. This one is needed all the same: it is made again, until `isOver`. */
export async function lastingRead<Reply>(read: () => Promise<Reply>, isOver: () => boolean): Promise<Reply> {
  for (let left = MOST_TRIES; ; left--) {
    try {
      return await read();
    } catch (error) {
      if (!isAbort(error) || isOver() || left === 1) throw error;
    }
  }
}
