// What the phone holds of the chosen computer's sessions beside the store: only the session on screen is published.
//
// Projections lie under the session's work key, so that one session is the same in every workspace of its computer.
import { parseSessionTargetKey, workSessionKey } from '../../../core/session-target';
import { doubtedView } from '../projection/canonical-view';
import { hasArrived } from '../projection/optimistic-user';
import type { SessionProjection } from '../projection/session-projection';
import type { SessionDrawing } from './session-drawing';
import { createSessionWindows } from './session-windows';

interface HeldSession {
  readonly projection: SessionProjection;
  /** Absent until the session was on screen. */
  readonly drawing?: SessionDrawing | undefined;
}

/** When a session was made and last changed, as the computer lists it. */
export interface SessionTimes {
  readonly createdMs: number;
  readonly updatedMs: number;
}

/** How new the model and the thinking level of a session are: older news of the same stream are ignored. */
export interface MetadataFloor {
  readonly owner: string | null;
  readonly streamScope: string;
  /** Scope and boot of the read that it came from. */
  readonly readScope: string;
  readonly boot: string;
  readonly modelSeq?: number;
  readonly thinkingSeq?: number;
}

/** `pcOwner` answers the owner key of the chosen computer, or null. */
export function createSessionStore(pcOwner: () => string | null) {
  const sessions = new Map<string, HeldSession>();
  const sequences = new Map<string, number>();
  const floors = new Map<string, MetadataFloor>();
  const times = new Map<string, SessionTimes>();
  const previews = new Map<string, number>();

  const keys: { owner: string | null; readonly of: Map<string, string> } = { owner: null, of: new Map() };
  /** Every event asks for it, and making it takes time. */
  const keyOf = (id: string): string => {
    const owner = pcOwner();
    if (owner !== keys.owner) {
      keys.owner = owner;
      keys.of.clear();
    }
    const key = keys.of.get(id) ?? workSessionKey(owner, id);
    keys.of.set(id, key);
    return key;
  };
  const idOf = (key: string) => parseSessionTargetKey(key)?.sessionId ?? key;

  const readProjection = (id: string): SessionProjection | undefined => sessions.get(keyOf(id))?.projection;
  const windows = createSessionWindows(readProjection);

  const store = {
    ...windows,
    readProjection,
    listProjectionIds: (): readonly string[] => [...sessions.keys()].map(idOf),
    deleteSession(id: string) {
      sessions.delete(keyOf(id));
      windows.evictSession(id);
    },
    /** The computer has deleted it. How far its events have come still says which lists are older than that. */
    forgetSession(id: string) {
      store.deleteSession(id);
      for (const held of [floors, times, previews, keys.of]) held.delete(id);
    },
    storeProjection(id: string, projection: SessionProjection) {
      const key = keyOf(id);
      sessions.set(key, { ...sessions.get(key), projection });
    },
    readDrawing: (id: string): SessionDrawing | undefined => sessions.get(keyOf(id))?.drawing,
    storeDrawing(id: string, drawing: SessionDrawing) {
      const held = sessions.get(keyOf(id));
      if (held !== undefined) sessions.set(keyOf(id), { ...held, drawing });
    },

    /** Whether the session was drawn as it stands now. */
    isDrawn(id: string | null): boolean {
      const held = id === null ? undefined : sessions.get(keyOf(id));
      return held !== undefined && held.drawing?.projection === held.projection;
    },

    /** The floor of a session, if it was set for this computer and this stream. */
    currentMetadataFloor(id: string, owner: string | null, streamScope: string): MetadataFloor | undefined {
      const floor = floors.get(id);
      return floor?.owner === owner && floor.streamScope === streamScope ? floor : undefined;
    },
    setMetadataFloor(id: string, floor: MetadataFloor | undefined) {
      if (floor === undefined) floors.delete(id);
      else floors.set(id, floor);
    },
    resetMetadataFloors() {
      floors.clear();
    },

    /** The highest event that the session has taken in. */
    appliedSequence: (id: string) => sequences.get(id) ?? 0,
    noteAppliedSequence(id: string, seq: number) {
      sequences.set(id, Math.max(seq, store.appliedSequence(id)));
    },
    resetSequenceMetadata() {
      sequences.clear();
      floors.clear();
    },

    sessionTimes: (id: string): SessionTimes | undefined => times.get(id),
    noteSessionTimes(id: string, at: SessionTimes) {
      times.set(id, at);
    },
    /** The time of the message that the session's list row shows; 0 when no event has set it. */
    previewTime: (id: string) => previews.get(id) ?? 0,
    notePreviewTime(id: string, at: number) {
      previews.set(id, at);
    },

    /** The session on screen, and all in which something goes on: neither memory nor disk gives them up. */
    sessionsInUse(shownId: string | null): ReadonlySet<string> {
      const ids = new Set(shownId ? [shownId] : []);
      for (const [key, { projection }] of sessions) {
        const isSending = projection.optimistic.some((bubble) => !hasArrived(projection, bubble));
        if (projection.busy || isSending || projection.streaming.size > 0) ids.add(idOf(key));
      }
      return ids;
    },
    /** Events of the session may have been missed: it must be read again before it counts as complete. */
    markDirty(id: string) {
      const held = sessions.get(keyOf(id));
      const view = held?.projection.canonicalView;
      if (held === undefined || view?.ready !== true) return;
      sessions.set(keyOf(id), { ...held, projection: { ...held.projection, canonicalView: { ...doubtedView(view), needsSync: true } } });
    },
    /** The same for every session, after a break in the stream. */
    markCanonicalViewsDirty() {
      store.listProjectionIds().forEach(store.markDirty);
    },

    clear() {
      for (const held of [sessions, sequences, floors, times, previews]) held.clear();
      windows.clearWindows();
    },
  };
  return store;
}
export type SessionStore = ReturnType<typeof createSessionStore>;
