import { useEffect, useEffectEvent, useMemo, useSyncExternalStore } from 'react';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import type {
  DisplayReadEntry,
  DisplayReadRepository,
  DisplayReadRequest,
} from '../../features/control-plane/storage/display/display-read-repository';
import { useOrvoStore, useCore } from '../shell/app-core';

interface SavedReading<Payload> extends DisplayReadEntry<Payload> {
  again(): Promise<DisplayReadEntry<Payload>>;
  /** Takes in what an action has brought, and saves it: it is newer than every read under way. */
  change(update: (now: DisplayReadEntry<Payload>) => Payload | null): void;
}

/**
 * The last copy of a document at once and, while `enabled`, a fresh one when that is stale. A request is made once and kept:
 * a new object is a new read.
 */
export function useDisplayRead<Payload>(request: DisplayReadRequest<Payload>, enabled: boolean): SavedReading<Payload> {
  const { displayReadRepository: reads } = useCore();
  const owner = useOrvoStore((state) => snapshotOwnerFromState(state, request.scope));
  const read = useMemo(() => createReader(reads, request, owner), [reads, request, owner]);
  const entry = useSyncExternalStore(reads.subscribe, read);
  const { stale } = entry;
  const isAboutToBegin = enabled && owner !== null && entry.data === null && entry.error === null;
  // Also when it becomes old while it is shown, or while it is being read: something was done that has changed it.
  const invalidations = useSyncExternalStore(reads.subscribe, () => reads.invalidations(request));
  useEffect(() => {
    let mounted = true;
    void reads.hydrate(request).then(() => {
      if (mounted && enabled) void reads.refresh(request);
    });
    return () => {
      mounted = false;
    };
  }, [reads, request, owner, enabled, stale, invalidations]);
  // What has failed may have failed for want of a network.
  const network = useOrvoStore((state) => state.networkRevision);
  const followNetwork = useEffectEvent(() => {
    if (enabled && entry.error !== null) void reads.refresh(request);
  });
  useEffect(() => {
    followNetwork();
  }, [network]);
  return {
    ...entry,
    loading: entry.loading || isAboutToBegin,
    again() {
      reads.invalidate(request.scope, request.domain, request.key);
      return reads.refresh(request, true);
    },
    change(update) {
      const now = reads.peek(request);
      const next = update(now);
      // What is not valid is left out, like every such answer.
      if (next !== now.data) reads.commit(request, next).catch(() => undefined);
    },
  };
}

const nothing = { data: null, savedAt: 0, stale: true, loading: false, error: null } as const;

/** Answers the same object until the document changes, and nothing once it belongs to somebody else. */
function createReader<Payload>(
  reads: DisplayReadRepository,
  request: DisplayReadRequest<Payload>,
  owner: string | null,
): () => DisplayReadEntry<Payload> {
  let last: DisplayReadEntry<Payload> = nothing;
  return () => {
    const next = reads.ownerVersion(request.scope).key === owner ? reads.peek(request) : nothing;
    const same = (['data', 'savedAt', 'stale', 'loading', 'error'] as const).every((field) => last[field] === next[field]);
    return same ? last : (last = next);
  };
}
