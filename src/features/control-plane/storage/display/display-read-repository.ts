// Small documents that screens read: the last copy shows at once, a fresh one follows.
//
// Every read belongs to an account, or to a computer of it. When that changes, what is on its way is dropped. A change that is
// committed or announced meanwhile outruns a running read just so.
import type { Clock } from '../../../../../lib/clock';
import { codedError, isAbort } from '../../../../../lib/coded-error';
import { createListeners } from '../../../../../lib/listeners';
import type { SnapshotOwnerKind } from '../../core/snapshot-owner';
import type { SnapshotFact } from '../model/snapshot-format';

export interface DisplayReadRequest<Payload> {
  readonly scope: SnapshotOwnerKind;
  readonly domain: string;
  readonly key: string;
  /** From what age on the copy is stale; 0 asks anew on every visit. */
  readonly ttlMs?: number;
  readonly validate: (payload: unknown) => payload is Payload;
  readonly fetch: () => Promise<unknown>;
}

type DisplayReadError = 'display_snapshot_invalid' | 'display_cache_unavailable' | 'display_refresh_failed';

export interface DisplayReadEntry<Payload> {
  readonly data: Payload | null;
  /** By the wall clock; 0 when nothing was saved. */
  readonly savedAt: number;
  readonly stale: boolean;
  readonly loading: boolean;
  readonly error: DisplayReadError | null;
}

interface OwnerVersion {
  readonly key: string | null;
  /** Grows whenever the owner changes. */
  readonly epoch: number;
}

interface DisplayReadDeps {
  readonly clock: Pick<Clock, 'wall'>;
  readonly currentOwner: (scope: SnapshotOwnerKind) => string | null;
  readonly load: (ownerKey: string, domain: string, key: string) => Promise<Pick<SnapshotFact, 'data' | 'savedAt'> | null>;
  readonly save: (ownerKey: string, domain: string, key: string, payload: unknown) => Promise<unknown>;
  readonly onError?: (code: 'display_cache_unavailable' | 'display_persist_failed') => void;
  readonly capacity?: number;
}

export interface DisplayReadRepository {
  /** What is known now; reads nothing. */
  peek<Payload>(request: DisplayReadRequest<Payload>): DisplayReadEntry<Payload>;
  /** Takes the saved copy when nothing is in memory. */
  hydrate<Payload>(request: DisplayReadRequest<Payload>): Promise<DisplayReadEntry<Payload>>;
  /** Reads anew when the copy is stale, or when forced to. A failure is told in the entry. */
  refresh<Payload>(request: DisplayReadRequest<Payload>, force?: boolean): Promise<DisplayReadEntry<Payload>>;
  commit<Payload>(request: DisplayReadRequest<Payload>, payload: unknown): Promise<DisplayReadEntry<Payload>>;
  /** Makes the entries stale, one or all of a domain, and drops what is being read of them. */
  invalidate(scope: SnapshotOwnerKind, domain: string, key?: string): void;
  /** How often that has happened to the entry. Whoever shows it reads again when this changes. */
  invalidations(request: DisplayReadRequest<unknown>): number;
  subscribe(listener: () => void): () => void;
  /** Call it when the owners may have changed, so that a change back and forth is noticed too. */
  bindOwners(): void;
  ownerVersion(scope: SnapshotOwnerKind): OwnerVersion;
}

type Held = DisplayReadEntry<unknown>;

/** The running reads of one entry. Whoever takes them off the table drops their results. */
interface Flights {
  readonly epoch: number;
  /** Answers whether the read still counted when it ended. */
  disk?: Promise<boolean>;
  network?: Promise<boolean>;
}

interface Place {
  readonly owner: string;
  readonly id: string;
  readonly isCurrent: () => boolean;
}

const blank = { data: null, savedAt: 0, stale: true, loading: false, error: null } as const;

export function createDisplayReadRepository(deps: DisplayReadDeps): DisplayReadRepository {
  const { clock, currentOwner, load, save, onError = () => undefined, capacity = 64 } = deps;
  const owners: Record<SnapshotOwnerKind, OwnerVersion> = { cloud: { key: null, epoch: 0 }, pc: { key: null, epoch: 0 } };
  /** The least recently stored comes first. */
  const entries = new Map<string, Held>();
  const flights = new Map<string, Flights>();
  const invalidations = new Map<string, number>();
  const listeners = createListeners<void>();

  const bind = (scope: SnapshotOwnerKind): OwnerVersion => {
    const key = currentOwner(scope);
    if (key !== owners[scope].key) owners[scope] = { key, epoch: owners[scope].epoch + 1 };
    return owners[scope];
  };

  const idOf = (owner: string, { domain, key }: { readonly domain: string; readonly key: string }) => JSON.stringify([owner, domain, key]);

  const store = (id: string, entry: Held) => {
    entries.delete(id);
    entries.set(id, entry);
    const [oldest = ''] = entries.keys();
    if (entries.size > capacity) {
      entries.delete(oldest);
      flights.delete(oldest);
    }
    listeners.tell();
  };

  const peek = <Payload>({ scope, ttlMs = 60_000, validate, ...name }: DisplayReadRequest<Payload>): DisplayReadEntry<Payload> => {
    const { key: owner } = bind(scope);
    const entry = owner === null ? undefined : entries.get(idOf(owner, name));
    if (entry === undefined) return blank;
    const { data, savedAt } = entry;
    const age = clock.wall() - savedAt;
    // The phone's clock may have been ahead when it was saved.
    const stale = entry.stale || savedAt === 0 || age < 0 || age >= ttlMs;
    if (data === null) return { ...entry, data, stale };
    return validate(data) ? { ...entry, data, stale } : { ...blank, error: 'display_snapshot_invalid' };
  };

  const join = async <Payload>(
    request: DisplayReadRequest<Payload>,
    kind: 'disk' | 'network',
    read: (place: Place) => Promise<void>,
  ): Promise<DisplayReadEntry<Payload>> => {
    const { scope } = request;
    const { key: owner, epoch } = bind(scope);
    if (owner === null) return blank;
    const id = idOf(owner, request);
    const known = flights.get(id);
    const group: Flights = known?.epoch === epoch ? known : { epoch };
    flights.set(id, group);
    const isCurrent = () => flights.get(id) === group && bind(scope).epoch === epoch;
    const begin = async () => {
      await Promise.resolve();
      try {
        await read({ owner, id, isCurrent });
        return isCurrent();
      } finally {
        delete group[kind];
        if (group.disk === undefined && group.network === undefined && flights.get(id) === group) flights.delete(id);
      }
    };
    return (await (group[kind] ??= begin())) ? peek(request) : blank;
  };

  const keep = async (owner: string, { domain, key }: { readonly domain: string; readonly key: string }, payload: unknown) => {
    store(idOf(owner, { domain, key }), { data: payload, savedAt: clock.wall(), stale: false, loading: false, error: null });
    await save(owner, domain, key, payload).catch(() => {
      onError('display_persist_failed');
    });
  };

  const hydrate = <Payload>(request: DisplayReadRequest<Payload>) =>
    join(request, 'disk', async ({ owner, id, isCurrent }) => {
      const hasData = () => (entries.get(id)?.data ?? null) !== null;
      if (hasData()) return;
      try {
        const copy = await load(owner, request.domain, request.key);
        if (copy === null || !isCurrent()) return;
        if (!request.validate(copy.data)) throw codedError('display_snapshot_invalid');
        if (!hasData()) store(id, { data: copy.data, savedAt: copy.savedAt, stale: false, loading: false, error: null });
      } catch {
        if (isCurrent()) store(id, { ...(entries.get(id) ?? blank), stale: true, error: 'display_cache_unavailable' });
        onError('display_cache_unavailable');
      }
    });

  return {
    peek,
    hydrate,

    refresh: (request, force = false) =>
      join(request, 'network', async ({ owner, id, isCurrent }) => {
        await hydrate(request);
        if (!isCurrent()) return;
        const known = peek(request);
        if (!force && known.data !== null && !known.stale) return;
        const marked: Held = { ...known, loading: true, error: null };
        store(id, marked);
        try {
          // Choosing a computer, among other things, ends every read: this one is still wanted.
          const payload = await request.fetch().catch((error: unknown) => {
            if (!isAbort(error) || !isCurrent()) throw error;
            return request.fetch();
          });
          if (!isCurrent()) return;
          if (!request.validate(payload)) throw codedError('display_response_invalid');
          await keep(owner, request, payload);
        } catch {
          if (isCurrent()) store(id, { ...(entries.get(id) ?? known), stale: true, loading: false, error: 'display_refresh_failed' });
        } finally {
          // The owner left meanwhile: on return nothing may look as if it were still being read.
          if (entries.get(id) === marked) store(id, { ...marked, stale: true, loading: false });
        }
      }),

    async commit(request, payload) {
      const { key: owner } = bind(request.scope);
      if (owner === null || !request.validate(payload)) throw codedError('display_response_invalid');
      flights.delete(idOf(owner, request));
      await keep(owner, request, payload);
      return peek(request);
    },

    invalidate(scope, domain, key) {
      const { key: owner } = bind(scope);
      for (const id of new Set([...entries.keys(), ...flights.keys()])) {
        const [itsOwner, itsDomain, itsKey] = JSON.parse(id) as readonly string[];
        if (itsOwner !== owner || itsDomain !== domain || (key !== undefined && itsKey !== key)) continue;
        flights.delete(id);
        invalidations.set(id, (invalidations.get(id) ?? 0) + 1);
        const entry = entries.get(id);
        if (entry !== undefined) store(id, { ...entry, stale: true, loading: false });
        else listeners.tell();
      }
    },

    invalidations(request) {
      const { key: owner } = bind(request.scope);
      return owner === null ? 0 : (invalidations.get(idOf(owner, request)) ?? 0);
    },

    subscribe: (listener) => listeners.add(listener),
    bindOwners() {
      bind('cloud');
      bind('pc');
    },
    ownerVersion: bind,
  };
}
