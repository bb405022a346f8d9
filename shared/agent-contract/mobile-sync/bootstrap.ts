// The first reply after connecting: what the engine holds now, and at which versions.
import { present } from '../../../lib/json';
import { CAPABILITY_PARTICIPANTS, type Capability, type Role } from '../capabilities';
import { WORK_BATCH_PROFILE } from '../work-batch';
import { decodeMobileCatalogDisplay, type MobileCatalogDisplay, type MobileCatalogHead } from './catalog';
import { owner, pageWindow, readCut, versioned, type MobileOwner, type MobileReadCut, type MobileWindow } from './envelope';
import { distinct, fields, flag, id, list, oneOf, optional, refuse, text, token, whole } from './fields';

interface MobileTrackedSession {
  readonly sessionId: string;
  readonly exists: boolean;
  /**
   * Sequence number in the engine's log, at most that of the read cut, and 0 for a session that
   * does not exist.
   */
  readonly sessionHead: number;
  readonly changedAfterCursor: boolean;
}

interface MobileActiveWindow {
  readonly sessionId: string;
  readonly contentVersion: string;
  readonly boot: string;
  readonly epoch: string;
  readonly revision: number;
  readonly window: MobileWindow;
  readonly resetReason?: 'anchor_stale';
  /**
   * A second window with a content version of its own, independent of the main one.
   */
  readonly tail?: { readonly contentVersion: string; readonly window: MobileWindow };
}

interface MobileCapabilities {
  readonly conditionalReads: boolean;
  readonly listChanges: boolean;
  readonly viewChanges: boolean;
  readonly thinEvents: boolean;
}

/**
 * Adds to the catalog's three versions those of the parts that only a bootstrap reports.
 */
interface MobileContentHead extends MobileCatalogHead {
  readonly sessions: string;
  readonly pending: string;
  readonly aux: string;
  readonly globalAux?: string;
}

export interface MobileBootstrap extends MobileCatalogDisplay {
  readonly owner: MobileOwner;
  readonly workHistoryProfile?: typeof WORK_BATCH_PROFILE;
  readonly contentHead: MobileContentHead;
  readonly sync: {
    readonly observedHead: { readonly boot: string; readonly seq: number };
    readonly readCut: MobileReadCut;
    readonly tracked: readonly MobileTrackedSession[];
    readonly active?: MobileActiveWindow;
  };
  readonly capabilities: MobileCapabilities;
}

function tracked(value: unknown, seq: number): MobileTrackedSession {
  const raw = fields<MobileTrackedSession>(value);
  const exists = flag(raw.exists);
  const sessionHead = whole(raw.sessionHead);
  // With the cut at 40, an existing session may have a head up to 40, and a missing one only 0.
  // Anything higher would speak of events that the cut does not contain.
  if (sessionHead > (exists ? seq : 0)) refuse();
  return { sessionId: id(raw.sessionId), exists, sessionHead, changedAfterCursor: flag(raw.changedAfterCursor) };
}

function active(value: unknown, whose: MobileOwner): MobileActiveWindow {
  const raw = fields<MobileActiveWindow>(value);
  // A window from another run of the engine cannot be joined to this reply, so the whole bootstrap
  // is refused.
  if (raw.boot !== whose.boot) refuse();
  return {
    sessionId: id(raw.sessionId),
    contentVersion: token(raw.contentVersion),
    boot: whose.boot,
    epoch: text(raw.epoch, 1024),
    revision: whole(raw.revision),
    window: pageWindow(raw.window),
    ...present({
      resetReason: optional(raw.resetReason, (reason) => oneOf(reason, ['anchor_stale'])),
      tail: optional(raw.tail, (value) => {
        const tail = fields<NonNullable<MobileActiveWindow['tail']>>(value);
        return { contentVersion: token(tail.contentVersion), window: pageWindow(tail.window) };
      }),
    }),
  };
}

/**
 * The cut is decoded first, because the head and the tracked sessions are measured against it.
 */
function sync(value: unknown, whose: MobileOwner): MobileBootstrap['sync'] {
  const raw = fields<MobileBootstrap['sync']>(value);
  const cut = readCut(raw.readCut, whose);
  const head = fields<MobileBootstrap['sync']['observedHead']>(raw.observedHead);
  const seq = whole(head.seq);
  // The engine may have moved on since the cut, but not fall behind it: head 12 with cut 10
  // passes, head 9 does not.
  if (head.boot !== whose.boot || seq < cut.seq) refuse();
  // Judged by the cut's number, not by the observed head, which may already be further on.
  const sessions = list(raw.tracked, (entry) => tracked(entry, cut.seq), 128);
  return {
    observedHead: { boot: whose.boot, seq },
    readCut: cut,
    tracked: distinct(sessions, ({ sessionId }) => sessionId),
    ...present({ active: optional(raw.active, (value) => active(value, whose)) }),
  };
}

/**
 * One broken part refuses the whole reply. The exception is an unknown `workHistoryProfile`, which
 * is left out as if it had not been sent.
 */
export function decodeMobileBootstrap(reply: unknown): MobileBootstrap {
  const raw = versioned<MobileBootstrap>(reply);
  // Reads the same reply for the part shared with the catalog. Its `contentHead` has just the
  // three catalog versions, so the others are taken from the raw head below.
  const { contentHead, defaults, providers } = decodeMobileCatalogDisplay(reply);
  // Decoded before `sync`, whose cut, head and active window must all belong to this owner.
  const whose = owner(raw.owner);
  const head = fields<MobileContentHead>(raw.contentHead);
  const capabilities = fields<MobileCapabilities>(raw.capabilities);
  return {
    version: 1,
    owner: whose,
    ...(raw.workHistoryProfile === WORK_BATCH_PROFILE ? { workHistoryProfile: WORK_BATCH_PROFILE } : {}),
    contentHead: {
      ...contentHead,
      sessions: token(head.sessions),
      pending: token(head.pending),
      aux: token(head.aux),
      ...present({ globalAux: optional(head.globalAux, token) }),
    },
    defaults,
    providers,
    sync: sync(raw.sync, whose),
    capabilities: {
      conditionalReads: flag(capabilities.conditionalReads),
      listChanges: flag(capabilities.listChanges),
      viewChanges: flag(capabilities.viewChanges),
      thinEvents: flag(capabilities.thinEvents),
    },
  };
}

/**
 * Each offer with the ability that it rests on. An offer without a row here would pass negotiation
 * unchanged, so a new field of MobileCapabilities that has a prerequisite needs its own row.
 */
const PREREQUISITES = [
  ['conditionalReads', 'readCutPrefix'],
  ['listChanges', 'readCutPrefix'],
  ['viewChanges', 'readCutPrefix'],
  ['thinEvents', 'logEpoch'],
] as const satisfies readonly (readonly [keyof MobileCapabilities, Capability])[];

/**
 * What a bootstrap offers, less everything whose prerequisite not every participant declares.
 * Without declarations there is nothing to hold against it.
 */
export function negotiateBootstrapCapabilities(
  requested: MobileCapabilities,
  declarations: Partial<Record<Role, Readonly<Record<string, unknown>>>> = {},
  participants: Partial<Record<Capability, readonly Role[]>> = {},
): MobileCapabilities {
  // As soon as one role has declarations, a role without any counts as not declaring the
  // prerequisite.
  if (Object.keys(declarations).length === 0) return requested;
  // A copy, so that the caller's object keeps what was offered.
  const effective = { ...requested };
  for (const [capability, prerequisite] of PREREQUISITES) {
    // The caller's list replaces the table's. An empty one leaves the offer as it is, since
    // `every` holds for no roles.
    const roles = participants[prerequisite] ?? CAPABILITY_PARTICIPANTS[prerequisite];
    // Offers are only taken away here, not added. If phone and pc are required for `readCutPrefix`
    // and pc does not declare it, `conditionalReads`, `listChanges` and `viewChanges` all turn
    // false, while `thinEvents` depends on `logEpoch` alone.
    if (!roles.every((role) => declarations[role]?.[prerequisite] === true)) effective[capability] = false;
  }
  return effective;
}
