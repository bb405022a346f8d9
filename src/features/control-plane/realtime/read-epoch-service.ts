// The generation of all reads: a change of account, computer or connection ends those under way together, and drops what
// still arrives of them. Writes do not take part.
import { abortError } from '../../../../lib/coded-error';
import type { ReadEpoch } from '../clients/engine-requests';

interface ReadEpochService {
  currentReadEpoch(): ReadEpoch;
  /** New reads belong to a new epoch at once; `release` aborts those of the epoch before. */
  rotate(): { readonly release: () => void };
}

export function createReadEpochService(code = 'stale_read_cancelled'): ReadEpochService {
  // Made once: it is needed whenever a session is opened, and an error takes its time to note where it was made.
  const stale = abortError(code);
  let id = 0;
  let controller = new AbortController();
  return {
    currentReadEpoch: () => ({ id, signal: controller.signal }),
    rotate() {
      const left = controller;
      id++;
      controller = new AbortController();
      return {
        release() {
          left.abort(stale);
        },
      };
    },
  };
}
