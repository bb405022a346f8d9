import { createListeners } from '../../../lib/listeners';
import type { DialogButton, DialogRequest, ShowDialog } from './port';

interface OpenDialog extends DialogRequest {
  readonly id: number;
}

export interface Dialogs {
  readonly show: ShowDialog;
  /** The oldest request without an answer. */
  current(): OpenDialog | null;
  subscribe(listener: () => void): () => void;
  /** Closes the request and runs what its button does; a second press on one that is closing counts for nothing. */
  answer(request: OpenDialog, button?: DialogButton): void;
}

export function createDialogs(): Dialogs {
  const waiting: OpenDialog[] = [];
  let lastId = 0;
  const changed = createListeners<undefined>();
  return {
    show(request) {
      waiting.push({ ...request, id: ++lastId });
      changed.tell(undefined);
    },
    current: () => waiting[0] ?? null,
    subscribe: (listener) => changed.add(listener),
    answer(request, button) {
      if (waiting[0] !== request) return;
      waiting.shift();
      changed.tell(undefined);
      button?.onPress?.();
    },
  };
}
