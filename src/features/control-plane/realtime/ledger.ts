// Applies each event of the computer once, then its effects, then moves the cursor.
import type { SnapshotCursor } from '../storage/model/snapshot-format';
import type { RealtimeCursor } from './realtime-cursor';

export interface Ledger {
  /** That of the present computer and protocol, or null before the first start. */
  cursor(): RealtimeCursor | null;
  /** A new ledger, which starts from a saved cursor when the computer's program has not restarted since. */
  begin(saved?: SnapshotCursor): RealtimeCursor;
  /** The app's state holds every event up to here. True when nothing else is open. */
  vouch(upTo: SnapshotCursor): boolean;
}
