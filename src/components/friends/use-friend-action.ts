import { isAbort } from '../../../lib/coded-error';
import type { JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import { failureDialog } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { usePreparationNotice } from '../status/use-preparation-notice';
import { friendsErrorMessage, mobileFriendText } from './words';

export function tellFriendFailure(error: unknown): void {
  if (isAbort(error)) return;
  const { title, message } = failureDialog(error, mobileFriendText('error'), friendsErrorMessage(error, ''));
  showDialog({ title, ...(message !== '' && { message }), dismissable: true });
}

interface Action {
  readonly operation: FriendOperation;
  readonly params?: JsonRecord;
  /** Reads what the page shows of it; the button waits for that. */
  readonly thenRead?: () => Promise<unknown>;
  readonly done?: (reply: unknown) => void;
}

/** Shorter work is over before anybody could press something else. */
const PATIENCE_MS = 300;

/**
 * For buttons that send friend commands: one at a time, named by `busy`, and a failure is told. `holdsUp` says that it takes long, so the
 * other buttons have to show that they are disabled.
 */
export function useFriendAction() {
  const ask = useOrvoStore((state) => state.friendCommand);
  const { busy, press } = usePress<string>();
  const act = (name: string, { operation, params, thenRead, done }: Action) =>
    void press(
      name,
      async () => {
        const reply = await ask(operation, params);
        await thenRead?.();
        return reply;
      },
      { ...(done && { done }), failed: tellFriendFailure },
    );
  return { busy, holdsUp: usePreparationNotice(busy !== null, { delayMs: PATIENCE_MS, scopeKey: busy ?? '' }), act };
}
