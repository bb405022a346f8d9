// Gathers the commits that follow the stream of events: one per owner and delay, with the state of the moment it is written.
import type { Clock } from '../../../../../lib/clock';
import { abortError, codedError } from '../../../../../lib/coded-error';
import type { SnapshotChange, SnapshotCommitOptions } from '../model/snapshot-change';
import { entryIdOf } from '../model/snapshot-format';
import type { CheckpointCursor } from '../model/snapshot-format';

interface CheckpointCapture {
  readonly updates: readonly SnapshotChange[];
  readonly cursor?: CheckpointCursor;
}

export interface CheckpointRequest {
  readonly owner: string;
  /** Requests of one owner with the same key become one. */
  readonly key: string;
  /** The highest decides what is captured; among equals the latest. */
  readonly order?: number;
  /** Whether the request still belongs to the present state. Asked before the commit and after it. */
  readonly current: () => boolean;
  /** Called when the commit is about to be made, not before. */
  readonly capture: () => CheckpointCapture;
}

interface CoalescerDeps<Result> {
  readonly commit: (owner: string, updates: readonly SnapshotChange[], options: SnapshotCommitOptions) => Promise<Result>;
  readonly clock: Pick<Clock, 'schedule'>;
  readonly delayMs?: number;
}

export interface CheckpointCoalescer<Result> {
  /** Settles with the commit that carried the request. */
  enqueue(request: CheckpointRequest): Promise<Result>;
  /** Commits everything that waits, now. Never fails: each requester hears of its own commit. */
  flush(): Promise<void>;
  dispose(): void;
}

interface Waiter<Result> {
  readonly current: () => boolean;
  readonly resolve: (result: Result) => void;
  readonly reject: (error: unknown) => void;
}

interface Entry<Result> {
  readonly request: CheckpointRequest;
  readonly waiters: readonly Waiter<Result>[];
}

export function createCheckpointCoalescer<Result>({ commit, clock, delayMs = 1000 }: CoalescerDeps<Result>): CheckpointCoalescer<Result> {
  const pending = new Map<string, Entry<Result>>();
  const unsettled = new Set<Waiter<Result>>();
  let cancelTimer: (() => void) | undefined;
  let running: Promise<void> | undefined;
  let disposed = false;

  const reject = (waiters: Iterable<Waiter<Result>>, error: unknown) => {
    for (const waiter of waiters) waiter.reject(error);
  };

  /** Drops a request whose time has passed, and no other. */
  const isWanted = ({ request, waiters }: Entry<Result>) => {
    try {
      if (request.current()) return true;
      reject(waiters, abortError('checkpoint_scope_cancelled'));
    } catch (error) {
      reject(waiters, error);
    }
    return false;
  };

  const commitGroup = async (owner: string, entries: readonly Entry<Result>[]) => {
    const waiters = entries.flatMap((entry) => entry.waiters);
    try {
      const { updates, cursor } = captureAll(entries.map(({ request }) => request));
      const result = await commit(owner, updates, cursor === undefined ? {} : { cursor });
      for (const waiter of waiters) {
        if (waiter.current()) waiter.resolve(result);
        else waiter.reject(abortError('checkpoint_scope_cancelled'));
      }
    } catch (error) {
      reject(waiters, error);
    }
  };

  const commitAll = async (entries: readonly Entry<Result>[]) => {
    const groups = new Map<string, Entry<Result>[]>();
    for (const entry of entries.filter(isWanted)) {
      const { owner } = entry.request;
      groups.set(owner, [...(groups.get(owner) ?? []), entry]);
    }
    for (const [owner, group] of groups) if (!disposed) await commitGroup(owner, group);
  };

  const disarm = () => {
    const cancel = cancelTimer;
    cancelTimer = undefined;
    cancel?.();
  };

  const flush = async () => {
    disarm();
    while (running !== undefined && !disposed) await running;
    if (pending.size === 0) return;
    const entries = [...pending.values()];
    pending.clear();
    running = commitAll(entries).finally(() => {
      running = undefined;
    });
    await running;
  };

  return {
    enqueue(request) {
      if (disposed) return Promise.reject(abortError('checkpoint_coalescer_disposed'));
      // The first request arms the timer; later ones do not put it off. A clock that has ended refuses here, before anything waits.
      cancelTimer ??= clock.schedule(() => {
        cancelTimer = undefined;
        void flush();
      }, delayMs);
      return new Promise<Result>((resolve, fail) => {
        const waiter: Waiter<Result> = {
          current: request.current,
          resolve(value) {
            unsettled.delete(waiter);
            resolve(value);
          },
          reject(error) {
            unsettled.delete(waiter);
            fail(error);
          },
        };
        unsettled.add(waiter);
        const id = JSON.stringify([request.owner, request.key]);
        const known = pending.get(id);
        const decides = known === undefined || (request.order ?? 0) >= (known.request.order ?? 0);
        pending.set(id, { request: decides ? request : known.request, waiters: [...(known?.waiters ?? []), waiter] });
      });
    },

    flush,

    dispose() {
      disposed = true;
      pending.clear();
      reject([...unsettled], abortError('checkpoint_coalescer_disposed'));
      disarm();
    },
  };
}

/** The state of this moment: of one fact the latest value, of the cursors the furthest. */
function captureAll(requests: readonly CheckpointRequest[]): CheckpointCapture {
  const updates = new Map<string, SnapshotChange>();
  let furthest: CheckpointCursor | undefined;
  for (const request of requests) {
    if (!request.current()) throw abortError('checkpoint_scope_cancelled');
    const captured = request.capture();
    for (const update of captured.updates) updates.set(entryIdOf(update), update);
    const { cursor } = captured;
    if (cursor === undefined) continue;
    if (furthest !== undefined && (cursor.boot !== furthest.boot || cursor.scope !== furthest.scope)) {
      throw codedError('checkpoint_cursor_scope_conflict');
    }
    if (furthest === undefined || cursor.seq > furthest.seq) furthest = cursor;
  }
  return { updates: [...updates.values()], ...(furthest === undefined ? {} : { cursor: furthest }) };
}
