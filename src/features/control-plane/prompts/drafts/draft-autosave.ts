// Saves while the user types: one draft at a time, and of each draft only the newest content.
import type { DraftContent } from './model/composer-draft';

interface QueuedDraft {
  readonly owner: string;
  readonly key: string;
  readonly content: DraftContent;
}

export interface DraftAutosave {
  /** Settles when nothing waits any more. After a failure the content waits for the next call. */
  update(owner: string, key: string, content: DraftContent): Promise<void>;
  flush(): Promise<void>;
}

export function createDraftAutosave(save: (owner: string, key: string, content: DraftContent) => Promise<unknown>): DraftAutosave {
  const waiting = new Map<string, QueuedDraft>();
  let running: Promise<void> | undefined;

  const saveAll = async () => {
    for (const [id, draft] of waiting) {
      waiting.delete(id);
      try {
        await save(draft.owner, draft.key, draft.content);
      } catch (error) {
        if (!waiting.has(id)) waiting.set(id, draft);
        throw error;
      }
    }
  };

  const flush = async () => {
    while (waiting.size > 0 || running !== undefined) {
      running ??= saveAll().finally(() => {
        running = undefined;
      });
      await running;
    }
  };

  return {
    flush,
    update(owner, key, content) {
      waiting.set(JSON.stringify([owner, key]), { owner, key, content });
      return flush();
    },
  };
}
