// Brings list, open session and questions to one cut: shown together, written together.
import type { RequestBudget } from '../../../../lib/request-budget';
import type { SnapshotCursor } from '../storage/model/snapshot-format';

export interface Sync {
  /** Answers up to which event the app is in step now; null when the computer is too old for that. The same run is joined. */
  run(options?: { readonly force?: boolean; readonly budget?: RequestBudget }): Promise<SnapshotCursor | null>;
  isRunning(): boolean;
  loadMoreConversations(): Promise<boolean>;
}
