// Saves while the user types: one draft at a time, and of each draft only the newest content. The first key is saved at once; keys that
// follow quickly are saved together.
import type { Clock } from '../../../../../lib/clock';
import type { DraftContent } from './model/composer-draft';

const PAUSE_MS = 200;

interface QueuedDraft {
  readonly owner: string;
  readonly key: string;
  readonly content: DraftContent;
}

interface DraftAutosave {
  /** Settles when nothing waits any more. After a failure the content waits for the next call. */
  update(owner: string, key: string, content: DraftContent): Promise<void>;
  /** The same without a pause. */
  flush(): Promise<void>;
}

export function createDraftAutosave(
  { schedule }: Pick<Clock, 'schedule'>,
  save: (owner: string, key: string, content: DraftContent) => Promise<unknown>,
): DraftAutosave {
  const waiting = new Map<string, QueuedDraft>();
  let running: Promise<void> | undefined;
  let pause = Promise.resolve();
  let endPause = () => undefined as void;

  const rest = () => {
    pause = new Promise((resolve) => {
      const cancel = schedule(resolve, PAUSE_MS);
      endPause = () => {
        cancel();
        resolve();
      };
    });
  };

  const saveWaiting = async () => {
    for (const [id, draft] of Array.from(waiting)) {
      waiting.delete(id);
      try {
        await save(draft.owner, draft.key, draft.content);
      } catch (error) {
        if (!waiting.has(id)) waiting.set(id, draft);
        throw error;
      }
    }
  };

  const settle = async (isUrgent: boolean) => {
    while (waiting.size > 0 || running !== undefined) {
      if (isUrgent) endPause();
      if (running === undefined) await pause;
      running ??= saveWaiting().finally(() => {
        running = undefined;
        rest();
      });
      await running;
    }
  };

  return {
    flush: () => settle(true),
    update(owner, key, content) {
      waiting.set(JSON.stringify([owner, key]), { owner, key, content });
      return settle(false);
    },
  };
}
