// The paths that a template cannot say: the reads of mobile sync, and pieces of an asset.
import type { Optional } from '../../lib/json';
import { expandPath, formQuery } from './request-path';

/** Without a workspace a read asks for all. */
export type MobileCatalogQuery = Optional<{ workspace: string; knownVersion: string; cutId: string }>;

/**
 * Each field may be missing and is then left out of the query, except workspace, which becomes
 * 'all'.
 */
export type MobileBootstrapQuery = Optional<{
  workspace: string;
  cutId: string;
  activeSessionId: string;
  limit: number;
  cursor: string;
  anchor: string;
  trackedIds: readonly string[];
  sinceSeq: number;
  sinceBoot: string;
}>;

/** `knownGlobalAuxVersion` may be empty: the engine then sends the global facts in any case. */
type MobileListRead = MobileCatalogQuery & Optional<{ knownGlobalAuxVersion: string; cursor: string; limit: number }>;

export type MobileSessionsQuery = MobileListRead & Optional<{ query: string; loadedIds: readonly string[] }>;

export type MobileMessagesQuery = MobileListRead & Optional<{ anchor: string }> & { readonly sessionId: string };

/**
 * Undefined must stay undefined so that the form leaves the field out. An empty list is not the
 * same as none: [] becomes the text "[]" and is sent as %5B%5D.
 */
const json = (value: unknown) => (value === undefined ? undefined : JSON.stringify(value));

export function mobileBootstrapPath(params: MobileBootstrapQuery): string {
  // The default replaces undefined only. An empty workspace stays empty, and the form then leaves
  // it out instead of writing 'all'.
  const { workspace = 'all', cutId, activeSessionId, limit, cursor, anchor, trackedIds, sinceSeq, sinceBoot } = params;
  const position = { activeSessionId, limit, cursor, anchor, trackedIds: json(trackedIds), sinceSeq, sinceBoot };
  return `/agent/settings${formQuery({ profile: 'mobile-bootstrap-v1', workspace, cutId, ...position })}`;
}

/**
 * Serves models and providers alike: the caller gives the path, and the profile marks the read as
 * one of the mobile catalog.
 */
export function mobileCatalogPath(path: string, { workspace = 'all', knownVersion, cutId }: MobileCatalogQuery): string {
  return `${path}${formQuery({ profile: 'mobile-catalog-v1', workspace, knownVersion, cutId })}`;
}

/** A form leaves an empty value out, but here the engine must see it. */
const emptyAuxVersion = ({ knownGlobalAuxVersion }: MobileListRead) => (knownGlobalAuxVersion === '' ? '&knownGlobalAuxVersion=' : '');

export function mobileSessionsPath(params: MobileSessionsQuery): string {
  const { workspace = 'all', query, knownVersion, knownGlobalAuxVersion, cutId, cursor, loadedIds, limit } = params;
  const known = { knownVersion, knownGlobalAuxVersion, cutId, cursor, loadedIds: json(loadedIds), limit };
  // An empty aux version is appended by hand, any other is written by the form, so it appears once
  // at most. The appended piece may start with & because the profile has already opened the query.
  // A limit of 20 with an empty version ends in &limit=20&knownGlobalAuxVersion=.
  return `/agent/sessions${formQuery({ profile: 'mobile-list-v1', workspace, query, ...known })}${emptyAuxVersion(params)}`;
}

export function mobileMessagesPath(params: MobileMessagesQuery): string {
  const { sessionId, workspace = 'all', knownVersion, knownGlobalAuxVersion, cutId, cursor, anchor, limit } = params;
  const known = { knownVersion, knownGlobalAuxVersion, cutId, cursor, anchor, limit };
  const query = formQuery({ profile: 'mobile-window-v1', workspace, ...known });
  // The session id goes through the template, so a slash in it is encoded and cannot add a
  // segment: s/1 becomes s%2F1.
  return `${expandPath('/agent/sessions/{sessionId}/messages', { sessionId })}${query}${emptyAuxVersion(params)}`;
}

/** `cursors` says per session where the phone stands. */
export function workBatchPath({ sessionId, cursors = {} }: Optional<{ sessionId: string; cursors: object }>): string {
  // Without cursors the default {} is still written, as cursors=%7B%7D.
  return `/agent/sessions${formQuery({ profile: 'mobile-work-batch-v1', workspace: 'all', sessionId, cursors: json(cursors) })}`;
}

/** The proof that a mini app may read an asset. */
export interface AssetReader {
  readonly appId: string;
  readonly proof: string;
  readonly exp: string;
}

interface AssetChunk extends Optional<{ ownerApp: string; reader: AssetReader }> {
  readonly assetId: string;
  readonly offset: number;
  readonly length: number;
}

export function assetChunkPath({ assetId, offset, length, ownerApp = '', reader }: AssetChunk): string {
  // An empty owner makes the whole piece empty, so the parameter is left out and not sent blank.
  const owner = ownerApp && '&ownerApp={ownerApp}';
  // The three values of the reader go together or not at all.
  const proof = reader === undefined ? '' : '&readerApp={appId}&readerProof={proof}&exp={exp}';
  // The pieces only add placeholders; the values are filled in and encoded by expandPath, so a
  // proof of p= arrives as p%3D. Offset 0 is written like any other number, and spreading an
  // undefined reader adds nothing.
  return expandPath(`/agent/asset/{assetId}?offset={offset}&length={length}${owner}${proof}`, {
    assetId,
    offset,
    length,
    ownerApp,
    ...reader,
  });
}
