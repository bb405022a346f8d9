// What every reply of mobile sync carries: its version, whose facts they are, and the cut that they were read at.
import { present, type JsonRecord, type Unchecked } from '../../../lib/json';
import { MobileSyncContractError } from './contract-error';
import { absent, fields, id, json, list, refuse, text, token, whole } from './fields';

/** The engine's run and the scope of the read. */
export interface MobileOwner {
  /**
   * Tells one run of the engine from another. Sequence numbers are compared only within one run.
   */
  readonly boot: string;
  readonly scope: string;
}

/** A point in the engine's log at which several reads agree. */
export interface MobileReadCut extends MobileOwner {
  readonly id: string;
  readonly seq: number;
  /** Milliseconds since the Unix epoch. */
  readonly expiresAt: number;
  /**
   * Names of the parts that the cut covers. `resource` looks for "activeWindow" among them.
   */
  readonly coverage: readonly string[];
}

export interface MobileWindow {
  readonly from: number;
  readonly to: number;
  readonly total: number;
  readonly limit: number;
  /**
   * Null when the window hangs on no particular entry.
   */
  readonly anchor: string | null;
}

export interface MobileAuxFacts {
  readonly statuses: JsonRecord;
  readonly permissions: readonly JsonRecord[];
  readonly questions: readonly JsonRecord[];
  readonly workspace: JsonRecord;
}

interface MobileActiveAux {
  readonly sessionId: string;
  readonly todo: JsonRecord;
  readonly queue: JsonRecord;
}

/** The facts of the whole engine, sent only when they changed, and those of the active session. */
interface MobileGlobalAux {
  /**
   * A "notModified" still carries its version but no data, so the caller must have kept the
   * earlier facts.
   */
  readonly global:
    | { readonly status: 'snapshot'; readonly contentVersion: string; readonly data: MobileAuxFacts }
    | { readonly status: 'notModified'; readonly contentVersion: string };
  readonly active?: MobileActiveAux;
}

/** Without `global` the facts come with every reply, and further fields with them. */
export type MobileAux = MobileGlobalAux | (MobileAuxFacts & { readonly global?: never; readonly [field: string]: unknown });

export interface MobileResource<Name extends string> {
  readonly version: 1;
  readonly owner: MobileOwner;
  readonly resource: Name;
  readonly contentVersion: string;
  readonly cut: MobileReadCut;
  readonly aux: MobileAux;
}

/** The first check of every reply. Only a reply without any modern field counts as an engine without mobile sync. */
export function versioned<T>(reply: unknown): Unchecked<T> {
  // `{}` counts as an engine without mobile sync. A reply with, say, a `contentHead` but no
  // version is a broken modern reply, and `absent` must see it first, or callers would fall back
  // to the older reads and hide the fault.
  const { version, contentHead, contentVersion, sync, owner: whose } = fields(reply);
  if (version === undefined) {
    absent(contentHead, contentVersion, sync, whose);
    throw new MobileSyncContractError('mobile_sync_unsupported');
  }
  if (version !== 1) throw new MobileSyncContractError('mobile_sync_version');
  // Nothing but the version has been checked so far, hence the Unchecked type: each field still
  // has to go through its own rule.
  return reply as Unchecked<T>;
}

export function owner(value: unknown): MobileOwner {
  const raw = fields<MobileOwner>(value);
  return { boot: token(raw.boot), scope: token(raw.scope) };
}

/**
 * The cut must come from the run and scope of the reply that carries it. `expiresAt` is checked as
 * a number and not compared with the clock, so an expired cut decodes as well.
 */
export function readCut(value: unknown, whose: MobileOwner): MobileReadCut {
  const raw = fields<MobileReadCut>(value);
  if (raw.boot !== whose.boot || raw.scope !== whose.scope) refuse();
  return {
    id: token(raw.id),
    boot: whose.boot,
    scope: whose.scope,
    seq: whole(raw.seq),
    expiresAt: whole(raw.expiresAt),
    coverage: list(raw.coverage, (name) => text(name, 64), 16),
  };
}

export function pageWindow(value: unknown): MobileWindow {
  const raw = fields<MobileWindow>(value);
  const from = whole(raw.from);
  const to = whole(raw.to);
  const limit = whole(raw.limit);
  // An empty window is allowed, so from 5 to 5 passes and from 5 to 4 does not. The limit lies
  // between 1 and 200.
  if (to < from || limit < 1 || limit > 200) refuse();
  return { from, to, total: whole(raw.total), limit, anchor: raw.anchor === null ? null : id(raw.anchor) };
}

function auxFacts(raw: Unchecked<MobileAuxFacts>): MobileAuxFacts {
  return {
    statuses: json(raw.statuses),
    permissions: list(raw.permissions, json),
    questions: list(raw.questions, json),
    workspace: json(raw.workspace),
  };
}

/**
 * The facts of the whole engine, as a snapshot or as a mere version.
 */
function globalAux(value: unknown): MobileGlobalAux['global'] {
  const raw = fields<{ status: string; contentVersion: string; data: MobileAuxFacts }>(value);
  const contentVersion = token(raw.contentVersion);
  if (raw.status === 'snapshot') {
    const data = fields<MobileAuxFacts & { todo: unknown; queue: unknown; global: unknown; active: unknown }>(raw.data);
    absent(data.todo, data.queue, data.global, data.active);
    return { status: 'snapshot', contentVersion, data: auxFacts(data) };
  }
  if (raw.status !== 'notModified') refuse();
  absent(raw.data);
  return { status: 'notModified', contentVersion };
}

function activeAux(value: unknown): MobileActiveAux {
  const raw = fields<MobileActiveAux>(value);
  return { sessionId: id(raw.sessionId), todo: json(raw.todo), queue: json(raw.queue) };
}

/**
 * Takes both shapes and tells them apart by `global` alone.
 */
function aux(value: unknown): MobileAux {
  const raw = fields<MobileAuxFacts & MobileGlobalAux & MobileActiveAux>(value);
  // The checked facts are spread last and so replace their raw values. Further fields pass through
  // as they came, without a check.
  if (raw.global === undefined) return { ...(value as JsonRecord), ...auxFacts(raw) };
  // Once `global` is there, the same facts beside it would be a second source for them, so a
  // mixture of both shapes is refused.
  absent(raw.statuses, raw.permissions, raw.questions, raw.workspace, raw.todo, raw.queue);
  return { global: globalAux(raw.global), ...present({ active: raw.active === undefined ? undefined : activeAux(raw.active) }) };
}

/**
 * Checks the parts that every resource shares and returns only those. The caller decodes the
 * fields of its own resource from the same raw reply, after `versioned` has passed it.
 */
export function resource<Name extends string>(raw: Unchecked<MobileResource<Name>>, name: Name): MobileResource<Name> {
  if (raw.resource !== name) refuse();
  const whose = owner(raw.owner);
  const cut = readCut(raw.cut, whose);
  const facts = aux(raw.aux);
  // The active session's facts and the coverage must agree both ways: "activeWindow" covered
  // without `active` is refused, and so is `active` without the coverage. The flat shape has no
  // `active` part and is exempt.
  if (facts.global !== undefined && cut.coverage.includes('activeWindow') !== (facts.active !== undefined)) refuse();
  return { version: 1, owner: whose, resource: name, contentVersion: token(raw.contentVersion), cut, aux: facts };
}
