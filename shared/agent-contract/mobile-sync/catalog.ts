// The engine's models and providers, as the phone chooses among them.
import type { Writable } from '../../../lib/json';
import { owner, versioned, type MobileOwner } from './envelope';
import { absent, fields, finite, flag, list, oneOf, refuse, text, textOrNull, token, whole } from './fields';

/**
 * A model is known by both parts together, since several providers can offer the same `modelId`.
 */
export interface ModelSelection {
  readonly providerId: string;
  readonly modelId: string;
}

interface MobileModelCapabilities {
  readonly vision: boolean;
  readonly reasoningLevels: readonly string[];
  readonly contextLimit: number;
}

export interface MobileModelInfo extends ModelSelection {
  readonly label: string;
  readonly capabilities: MobileModelCapabilities;
  readonly capabilitySource?: 'native-definition' | 'explicit' | 'catalog' | 'unknown';
  readonly maxContextWindow?: number;
  readonly thinkingUnverified?: boolean;
  readonly cost?: { readonly input: number; readonly output: number };
}

export interface MobileProviderSummary {
  readonly kind: 'dedide' | 'builtin' | 'custom' | 'local';
  readonly id: string;
  readonly name: string;
  readonly connected: boolean;
  readonly modelCount: number;
  readonly authType?: string;
  readonly auth?: { readonly oauthSupported: boolean; readonly apiKeySupported: boolean; readonly apiKeyConfigured: boolean };
}

export interface MobileCatalogHead {
  readonly models: string;
  readonly providers: string;
  readonly defaults: string;
}

/**
 * `status` decides which other fields exist. "unset" is a valid state without a model, while
 * "error" carries a code in place of a selection.
 */
export type MobileDefaults =
  | {
      readonly status: 'ready';
      readonly selection: ModelSelection;
      readonly label: string;
      readonly capabilities: MobileModelCapabilities;
      readonly thinkingLevel: string | null;
      /**
       * Equals `contentHead.models` of the same reply, which ties the selection to that state of
       * the models.
       */
      readonly catalogVersion: string;
    }
  | { readonly status: 'unset'; readonly selection: null; readonly thinkingLevel: string | null }
  | { readonly status: 'error'; readonly code: string };

export interface MobileCatalogDisplay {
  readonly version: 1;
  readonly contentHead: MobileCatalogHead;
  readonly defaults: MobileDefaults;
  readonly providers: readonly MobileProviderSummary[];
}

/**
 * What a snapshot and a "notModified" reply have in common. `contentVersion` is present in both,
 * so a caller can compare it either way.
 */
interface CatalogReply<Name extends string> {
  readonly version: 1;
  readonly owner: MobileOwner;
  readonly resource: Name;
  readonly contentVersion: string;
}

export type MobileModelsReply = CatalogReply<'models'> &
  ({ readonly status: 'snapshot'; readonly models: readonly MobileModelInfo[] } | { readonly status: 'notModified' });

export type MobileProvidersReply = CatalogReply<'providers'> &
  ({ readonly status: 'snapshot'; readonly providers: readonly MobileProviderSummary[] } | { readonly status: 'notModified' });

/**
 * Levels are read as plain text and not held against the app's own scale, so a reader has to
 * expect names that it does not know.
 */
function capabilities(value: unknown): MobileModelCapabilities {
  const raw = fields<MobileModelCapabilities>(value);
  return {
    vision: flag(raw.vision),
    reasoningLevels: list(raw.reasoningLevels, (level) => text(level, 64), 32),
    contextLimit: finite(raw.contextLimit),
  };
}

function selection(value: unknown): ModelSelection {
  const raw = fields<ModelSelection>(value);
  return { providerId: text(raw.providerId), modelId: text(raw.modelId) };
}

function cost(value: unknown): NonNullable<MobileModelInfo['cost']> {
  const raw = fields<NonNullable<MobileModelInfo['cost']>>(value);
  return { input: finite(raw.input), output: finite(raw.output) };
}

/**
 * Optional fields are added one by one, so that a field the engine left out is no key at all in
 * the result instead of a key holding undefined. Only undefined counts as left out: null goes
 * through the check like any other value.
 */
export function decodeMobileModelInfo(value: unknown): MobileModelInfo {
  const raw = fields<MobileModelInfo>(value);
  const model: Writable<MobileModelInfo> = {
    providerId: text(raw.providerId),
    modelId: text(raw.modelId),
    label: text(raw.label),
    capabilities: capabilities(raw.capabilities),
  };
  if (raw.capabilitySource !== undefined)
    model.capabilitySource = oneOf(raw.capabilitySource, ['native-definition', 'explicit', 'catalog', 'unknown']);
  // A window of 0 or less is refused rather than dropped, and the whole model with it.
  if (raw.maxContextWindow !== undefined)
    model.maxContextWindow = finite(raw.maxContextWindow) > 0 ? finite(raw.maxContextWindow) : refuse();
  if (raw.thinkingUnverified !== undefined) model.thinkingUnverified = flag(raw.thinkingUnverified);
  if (raw.cost !== undefined) model.cost = cost(raw.cost);
  return model;
}

function providerAuth(value: unknown): NonNullable<MobileProviderSummary['auth']> {
  const raw = fields<NonNullable<MobileProviderSummary['auth']>>(value);
  return {
    oauthSupported: flag(raw.oauthSupported),
    apiKeySupported: flag(raw.apiKeySupported),
    apiKeyConfigured: flag(raw.apiKeyConfigured),
  };
}

/**
 * Used for the bootstrap as well as for the providers reply, so both keep the same rules.
 */
export function decodeMobileProviderSummary(value: unknown): MobileProviderSummary {
  const raw = fields<MobileProviderSummary & { models: unknown }>(value);
  // A summary gives the number of models only; the models themselves have their own reply.
  absent(raw.models);
  const provider: Writable<MobileProviderSummary> = {
    kind: oneOf(raw.kind, ['dedide', 'builtin', 'custom', 'local']),
    id: text(raw.id),
    name: text(raw.name),
    connected: flag(raw.connected),
    modelCount: whole(raw.modelCount),
  };
  if (raw.authType !== undefined) provider.authType = text(raw.authType, 64);
  if (raw.auth !== undefined) provider.auth = providerAuth(raw.auth);
  return provider;
}

/**
 * `models` is the version of the models in the head of the same reply, against which a ready
 * default is checked.
 */
function defaults(value: unknown, models: string): MobileDefaults {
  // Every field is typed as unknown because the variants share one raw object, and `status` has to
  // be read before it is clear which fields belong.
  const raw = fields<{
    [Field in 'status' | 'selection' | 'label' | 'capabilities' | 'thinkingLevel' | 'catalogVersion' | 'code']: unknown;
  }>(value);
  if (raw.status === 'ready') {
    const ready = {
      status: raw.status,
      selection: selection(raw.selection),
      label: text(raw.label),
      capabilities: capabilities(raw.capabilities),
      thinkingLevel: textOrNull(raw.thinkingLevel),
      catalogVersion: token(raw.catalogVersion),
    } as const;
    // With the head at "m2", a default resolved against "m1" is refused: its label and
    // capabilities could describe a model that has changed since.
    return ready.catalogVersion === models ? ready : refuse();
  }
  if (raw.status === 'unset') {
    // The null must be written out. A missing selection is refused too, so "unset" cannot arise
    // from a forgotten field.
    if (raw.selection !== null) refuse();
    return { status: raw.status, selection: null, thinkingLevel: textOrNull(raw.thinkingLevel) };
  }
  if (raw.status !== 'error') refuse();
  // An error that also names a model would contradict itself.
  absent(raw.selection);
  return { status: 'error', code: text(raw.code, 256) };
}

export function decodeMobileCatalogDisplay(reply: unknown): MobileCatalogDisplay {
  const raw = versioned<MobileCatalogDisplay>(reply);
  const head = fields<MobileCatalogHead>(raw.contentHead);
  // Comes before `defaults`, which needs the version of the models.
  const contentHead = { models: token(head.models), providers: token(head.providers), defaults: token(head.defaults) };
  return {
    version: 1,
    contentHead,
    defaults: defaults(raw.defaults, contentHead.models),
    providers: list(raw.providers, decodeMobileProviderSummary, 1024),
  };
}

/** The common part of both catalog replies, and the entries of a snapshot. */
function catalogReply<Name extends 'models' | 'providers', T>(reply: unknown, name: Name, rule: (entry: unknown) => T, limit?: number) {
  // Both lists are typed as unknown, so that `raw[name]` can pick the one that belongs to the
  // resource asked for.
  const raw = versioned<CatalogReply<Name> & { status: string; models: unknown; providers: unknown }>(reply);
  // Guards against taking the answer to one request for that to another.
  if (raw.resource !== name) refuse();
  const base = { version: 1, owner: owner(raw.owner), resource: name, contentVersion: token(raw.contentVersion) } as const;
  // `limit` is given for providers only; without it the bound is left to `list`.
  if (raw.status === 'snapshot') return { base, entries: list(raw[name], rule, limit) };
  if (raw.status !== 'notModified') refuse();
  // "notModified" tells the caller to keep what it has, so entries beside it would leave open
  // which of the two holds.
  absent(raw[name]);
  return { base };
}

/**
 * Missing entries mean "notModified", an empty list does not: an engine without models sends a
 * snapshot with [], and that has to replace the earlier list.
 */
export function decodeMobileModels(reply: unknown): MobileModelsReply {
  const { base, entries } = catalogReply(reply, 'models', decodeMobileModelInfo);
  return entries === undefined ? { ...base, status: 'notModified' } : { ...base, status: 'snapshot', models: entries };
}

/**
 * Follows the same path as decodeMobileModels, with a limit of 1024 entries.
 */
export function decodeMobileProviders(reply: unknown): MobileProvidersReply {
  const { base, entries } = catalogReply(reply, 'providers', decodeMobileProviderSummary, 1024);
  return entries === undefined ? { ...base, status: 'notModified' } : { ...base, status: 'snapshot', providers: entries };
}
