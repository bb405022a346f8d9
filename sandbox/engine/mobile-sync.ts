// The conditional reads of a modern engine: a bootstrap names the versions of everything, and then only what changed is sent.
import type { MobileBootstrap } from '../../shared/agent-contract/mobile-sync/bootstrap';
import type { MobileModelsReply, MobileProvidersReply } from '../../shared/agent-contract/mobile-sync/catalog';
import type { MobileAux, MobileOwner } from '../../shared/agent-contract/mobile-sync/envelope';
import type { MobileMessagesReply } from '../../shared/agent-contract/mobile-sync/messages';
import type { MobileSession, MobileSessionsReply } from '../../shared/agent-contract/mobile-sync/sessions';
import type { MobileViewItem } from '../../shared/agent-contract/mobile-sync/view';
import { portionOf, type Dialect } from '../dialect/dialect';
import { digestOf } from '../digest';
import { json, Refusal } from '../wire/reply';
import type { EngineFacts } from './facts';
import { createReadCuts } from './read-cuts';
import { queueFacts, rowOf, type Session } from './sessions/session';
import { extrasOf, pageOf, stretchOf, viewHeadOf, type Stretch } from './sessions/session-window';

interface MobileSyncOptions {
  readonly dialect: Dialect;
  readonly facts: () => EngineFacts;
  /**
   * Asked anew at each use, because both values can differ from one call to the next.
   */
  readonly log: () => { readonly boot: string; readonly head: number };
  readonly now: () => number;
  /** Versions of the facts of the whole engine, so that they are sent only when they changed. The first engines had none. */
  readonly hasGlobalAux: () => boolean;
}

export type MobileSync = ReturnType<typeof createMobileSync>;

const SCOPE = 'all-workspaces';
/**
 * Of the ids that a client says it has loaded, only this many are looked at; the rest come back
 * neither as retained nor as removed.
 */
const MAX_RETAINED = 128;

/**
 * Typed as never, so it can stand after `??` where a missing value ends the request with a 409.
 */
const conflict = (code: string): never => {
  throw new Refusal(json({ error: { code } }, 409));
};

/** Equal content has an equal version. */
const versionOf = (value: unknown) => `v-${digestOf(JSON.stringify(value)).slice(0, 24)}`;

/** What was sent under a version, so that a later read can get the difference. */
function createMemory<T>(keep: number) {
  const sent = new Map<string, T>();
  return {
    get: (version: string | null) => (version === null ? undefined : sent.get(version)),
    keep(version: string, value: T) {
      // Storing a version again does not move it to the end of the map, so age counts from its
      // first storing, not from its last use.
      sent.set(version, value);
      // A Map lists its keys in order of insertion, so the first is the oldest. With room for 32,
      // the 33rd version pushes out the first.
      const [oldest] = sent.keys();
      if (sent.size > keep && oldest !== undefined) sent.delete(oldest);
    },
  };
}

/**
 * No text, or JSON that is no list, gives no ids; entries that are not strings are dropped.
 */
const idsIn = (text: string | null): readonly string[] => {
  const value: unknown = text === null ? [] : JSON.parse(text);
  return Array.isArray(value) ? value.filter((id) => typeof id === 'string') : [];
};

/**
 * `bootstrap` comes first: it freezes the facts in a cut and names the versions. `sessions` and
 * `messages` then need that `cutId` and answer from the frozen facts, so their pages fit together
 * even if the engine has moved on. `models` and `providers` take no cut and read the facts of the
 * moment.
 */
export function createMobileSync({ dialect, facts: readFacts, log, now, hasGlobalAux }: MobileSyncOptions) {
  const cuts = createReadCuts<{ readonly facts: EngineFacts; readonly active: Session | undefined }>(now);
  const sentRows = createMemory<readonly MobileSession[]>(32);
  // Of the removed ids only the number is remembered. `messages` cuts the session's list at that
  // point to get the later ones.
  const sentWindows = createMemory<{ readonly epoch: string; readonly items: readonly MobileViewItem[]; readonly removed: number }>(128);

  const owner = (): MobileOwner => ({ boot: log().boot, scope: SCOPE });
  /** A session never changes in place: as long as they are the same ones, so is their list, and a start need not wait for it. */
  let listed: { readonly sessions: readonly Session[]; readonly rows: readonly MobileSession[]; readonly version: string } | undefined;
  const listOf = ({ sessions }: EngineFacts) => {
    // Compares the objects themselves, each at its place, so a new order also counts as a new
    // list. This is quick only because a changed session is a new object.
    const isSame = listed?.sessions.length === sessions.length && sessions.every((session, at) => session === listed?.sessions[at]);
    if (listed !== undefined && isSame) return listed;
    const rows = sessions.map(rowOf);
    // An older cut may replace the list of a newer one here. That costs another build but no
    // error, since the version depends on the content alone.
    return (listed = { sessions, rows, version: versionOf(rows) });
  };
  const auxData = ({ sessions, permissions, questions, workspace }: EngineFacts) => ({
    statuses: Object.fromEntries(sessions.map(({ id, busy }) => [id, { type: busy ? 'busy' : 'idle' }])),
    permissions,
    questions,
    workspace,
  });
  const find = ({ sessions }: EngineFacts, id: string | null) => sessions.find((session) => session.id === id);
  // Kept apart from `activeAux` because the older form of the reply mixes these fields in without
  // a `sessionId`.
  const ownFacts = (session: Session) => ({ todo: { todos: session.todos }, queue: queueFacts(session) });
  const activeAux = (session: Session) => ({ sessionId: session.id, ...ownFacts(session) });

  // Made of counters instead of content, so it relies on `version` moving whenever the session
  // changes. The bounds are part of it: the same messages in a window from 0 to 50 and in one from
  // 10 to 60 have different versions. The boot keeps versions of two runs apart.
  const windowVersion = ({ id, epoch, version }: Session, { window }: Stretch) =>
    `w-${log().boot}-${id}-${epoch}-${version}-${window.from}-${window.to}`;
  const wantedStretch = (session: Session, query: URLSearchParams): Stretch => {
    const anchor = query.get('anchor');
    // `before-120` asks for what stands before 120. Any other cursor is treated as none.
    const before = /^before-(\d+)$/.exec(query.get('cursor') ?? '')?.[1];
    return stretchOf(session, Number(query.get('limit') ?? 50), {
      ...(anchor === null ? {} : { anchor }),
      ...(before === undefined ? {} : { before: Number(before) }),
    });
  };

  /** What every reply of a cut begins with, and the facts as they were then. */
  const atCut = (query: URLSearchParams) => {
    // Without its cut the request ends with a 409; answering from present facts would mix two
    // moments in one set of pages.
    const {
      cut,
      kept: { facts, active },
    } = cuts.find(query.get('cutId') ?? '') ?? conflict('mobile.cut_stale');
    const data = auxData(facts);
    const contentVersion = versionOf(data);
    // With global versions, the shared facts are left out when the client already names their
    // version, while those of the active session come in full each time. Without them, both lie
    // side by side in one flat object and are always sent.
    const aux: MobileAux = hasGlobalAux()
      ? {
          global:
            query.get('knownGlobalAuxVersion') === contentVersion
              ? { status: 'notModified', contentVersion }
              : { status: 'snapshot', contentVersion, data },
          ...(active === undefined ? {} : { active: activeAux(active) }),
        }
      : { ...data, ...(active === undefined ? {} : ownFacts(active)) };
    // Boot and scope come from the cut, not from the log as it is now, so the replies of one cut
    // agree with each other.
    return { facts, active, base: { version: 1, owner: { boot: cut.boot, scope: cut.scope }, cut, aux } as const };
  };

  return {
    bootstrap(query: URLSearchParams): MobileBootstrap {
      const facts = readFacts();
      // Nothing waits between reading the facts and the head, so the cut's `seq` belongs to
      // exactly these facts.
      const { boot, head } = log();
      const session = find(facts, query.get('activeSessionId'));
      const coverage = ['sessions', 'models', ...(session === undefined ? [] : ['activeWindow'])];
      const readCut = cuts.take({ ...owner(), seq: head, coverage }, { facts, active: session });

      // Used twice below, as the head for models and as `catalogVersion` of the defaults, so that
      // a client can see that they belong together.
      const models = versionOf(facts.models);
      const globalAux = versionOf(auxData(facts));
      // A place in the log means nothing in another run. For a different boot it counts as 0, and
      // every tracked session with a head above 0 is reported as changed.
      const since = query.get('sinceBoot') === boot ? Number(query.get('sinceSeq') ?? 0) : 0;
      const activeWindow = (of: Session): NonNullable<MobileBootstrap['sync']['active']> => {
        const stretch = wantedStretch(of, query);
        // Taken without the query's anchor or cursor. It is sent only when the wanted window stops
        // early, for example at 80 of 120.
        const tail = stretchOf(of, 50);
        return {
          sessionId: of.id,
          contentVersion: windowVersion(of, stretch),
          boot,
          epoch: of.epoch,
          revision: of.revision,
          window: stretch.window,
          ...(stretch.stale ? { resetReason: 'anchor_stale' } : {}),
          // An anchored window may end before the newest messages.
          ...(stretch.window.to < stretch.window.total ? { tail: { contentVersion: windowVersion(of, tail), window: tail.window } } : {}),
        };
      };
      return {
        version: 1,
        owner: owner(),
        workHistoryProfile: 'mobile-work-batch-v1',
        contentHead: {
          models,
          providers: versionOf(facts.providers),
          defaults: versionOf(facts.defaults),
          sessions: listOf(facts).version,
          pending: versionOf([facts.permissions, facts.questions]),
          aux: versionOf([globalAux, session === undefined ? null : activeAux(session)]),
          ...(hasGlobalAux() ? { globalAux } : {}),
        },
        defaults: facts.defaults.status === 'ready' ? { ...facts.defaults, catalogVersion: models } : facts.defaults,
        providers: facts.providers,
        sync: {
          readCut,
          observedHead: { boot, seq: head },
          tracked: idsIn(query.get('trackedIds')).map((sessionId) => {
            // A session that is gone gets head 0 and `exists` false. For one that exists, a head
            // of 42 counts as changed after 40, but a head of 40 does not.
            const sessionHead = find(facts, sessionId)?.head ?? 0;
            return { sessionId, exists: find(facts, sessionId) !== undefined, sessionHead, changedAfterCursor: sessionHead > since };
          }),
          ...(session === undefined ? {} : { active: activeWindow(session) }),
        },
        capabilities: { conditionalReads: true, listChanges: true, viewChanges: true, thinEvents: true },
      };
    },

    models(query: URLSearchParams): MobileModelsReply {
      const { models } = readFacts();
      // The version comes from the content, so a client may still get `notModified` for a list
      // that it kept from an earlier run.
      const base = { version: 1, owner: owner(), resource: 'models', contentVersion: versionOf(models) } as const;
      return query.get('knownVersion') === base.contentVersion
        ? { ...base, status: 'notModified' }
        : { ...base, status: 'snapshot', models };
    },

    providers(query: URLSearchParams): MobileProvidersReply {
      const { providers } = readFacts();
      const base = { version: 1, owner: owner(), resource: 'providers', contentVersion: versionOf(providers) } as const;
      return query.get('knownVersion') === base.contentVersion
        ? { ...base, status: 'notModified' }
        : { ...base, status: 'snapshot', providers };
    },

    sessions(query: URLSearchParams): MobileSessionsReply {
      const { facts, base } = atCut(query);
      const { rows, version: contentVersion } = listOf(facts);
      const reply = { ...base, resource: 'sessions', contentVersion } as const;
      // Stored even when the answer is `notModified`. If the memory had dropped this version, a
      // later diff can start from it again.
      sentRows.keep(contentVersion, rows);
      const knownVersion = query.get('knownVersion');
      // The zeros say that no rows were sent, not that there are no sessions.
      if (knownVersion === contentVersion) return { ...reply, window: { from: 0, count: 0, total: 0 }, status: 'notModified' };

      const limit = portionOf(dialect, Math.min(200, Number(query.get('limit') ?? 50)));
      // `from-50` starts at 50; a missing or different cursor starts at 0.
      const from = Number(/^from-(\d+)$/.exec(query.get('cursor') ?? '')?.[1] ?? 0);
      // `total` counts rows in a snapshot but changes in a diff. From 50 with 50 of 120, the next
      // cursor is `from-100`; the 20 after that make it complete.
      const stretch = (count: number, total: number) => {
        const complete = from + count === total;
        return { window: { from, count, total }, complete, ...(complete ? {} : { nextCursor: `from-${from + count}` }) };
      };

      // A version that was never sent, or has been pushed out of the memory, leads to the full
      // snapshot below.
      const before = sentRows.get(knownVersion);
      if (before !== undefined && knownVersion !== null) {
        // Compared as text, since each list is built of new row objects and identity would call
        // every row changed.
        const old = new Map(before.map((row) => [row.id, JSON.stringify(row)]));
        // Hides the clock `now` of the function around it within this block.
        const now = new Set(rows.map(({ id }) => id));
        // Changed and new rows first, then the bare ids of those that are gone. Both share one
        // list so that one cursor can page through them; the type of an entry tells them apart
        // again.
        const changes = [
          ...rows.filter((row) => old.get(row.id) !== JSON.stringify(row)),
          ...before.filter(({ id }) => !now.has(id)).map(({ id }) => id),
        ];
        // The cut and `knownVersion` have to stay the same from page to page, as the cursor is a
        // position in this list.
        const page = changes.slice(from, from + limit);
        const upserts = page.filter((change) => typeof change !== 'string');
        const removed = page.filter((change) => typeof change === 'string');
        return { ...reply, ...stretch(page.length, changes.length), status: 'diff', baseVersion: knownVersion, upserts, removed };
      }

      const sessions = rows.slice(from, from + limit);
      const listed = new Set(sessions.map(({ id }) => id));
      // Sorts what the client holds beyond this page. If it has a, b and c, the page brings a, and
      // the list still has b, then b comes back as retained and c as removed.
      const loaded = new Set(idsIn(query.get('loadedIds')).slice(0, MAX_RETAINED));
      return {
        ...reply,
        ...stretch(sessions.length, rows.length),
        status: 'snapshot',
        sessions,
        retained: rows.filter(({ id }) => loaded.has(id) && !listed.has(id)),
        removed: [...loaded].filter((id) => !rows.some((row) => row.id === id)),
      };
    },

    messages(sessionId: string, query: URLSearchParams): MobileMessagesReply {
      const { facts, active, base } = atCut(query);
      const session = find(facts, sessionId) ?? conflict('mobile.session_absent');
      // The cut was taken with one active session, and its aux facts describe that one. Another
      // session is refused even when it exists.
      if (active?.id !== sessionId) conflict('mobile.cut_geometry_mismatch');
      const stretch = wantedStretch(session, query);
      const { window, items, stale } = stretch;
      const contentVersion = windowVersion(session, stretch);
      const reply = { ...base, resource: 'messages', contentVersion, sessionId, window } as const;
      const { epoch, removed } = session;
      // Stored before the replies branch off, so that whichever form is sent, its version can be
      // the base of a later diff.
      sentWindows.keep(contentVersion, { epoch, items, removed: removed.length });
      // Comes before the version check: a lost anchor has to be reported with a whole page, even
      // if the client knows this window.
      if (stale) return { ...reply, resetReason: 'anchor_stale', status: 'reset', page: pageOf(session, base.owner.boot, stretch) };

      const knownVersion = query.get('knownVersion');
      if (knownVersion === contentVersion) return { ...reply, status: 'notModified' };
      const before = sentWindows.get(knownVersion);
      // In a new epoch the old items are no base for a difference, so the page is sent whole, as
      // for an unknown version.
      if (before === undefined || knownVersion === null || before.epoch !== epoch)
        return { ...reply, status: 'snapshot', page: pageOf(session, base.owner.boot, stretch) };
      // Compares objects, not ids or text: an item that was replaced is a new object and is sent
      // again, so items must not be changed in place. For the removed ones the count decides: with
      // 3 at the last sending and 5 now, the last two go out.
      const held = new Set(before.items);
      return {
        ...reply,
        status: 'diff',
        baseVersion: knownVersion,
        changes: {
          items: items.filter((item) => !held.has(item)),
          removed: removed.slice(before.removed),
          view: viewHeadOf(session, base.owner.boot, window),
          extras: extrasOf(session, stretch),
        },
      };
    },

    /** A new run of the program knows no cut of the old one. */
    forget() {
      // Remembered rows and windows stay. Row versions depend on content alone, and a window is
      // used as a base only if its epoch still fits.
      cuts.clear();
    },
  };
}
