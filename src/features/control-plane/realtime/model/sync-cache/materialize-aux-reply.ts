// The facts beside lists and windows: what every session is doing and what waits for an answer. Those of the whole engine are
// sent only when they changed, so the phone keeps the last ones and fills them in.
import { isRecord } from '../../../../../../lib/json';
import type { JsonRecord } from '../../../../../../lib/json';
import type { MobileAux, MobileAuxFacts, MobileOwner, MobileResource } from '../../../../../../shared/agent-contract/mobile-sync/envelope';
import { miss } from './mobile-sync-cache-miss';

/** Complete facts; those of the active session come with its window. */
export interface CachedAux extends MobileAuxFacts {
  readonly todo?: JsonRecord;
  readonly queue?: JsonRecord;
  readonly [field: string]: unknown;
}

export interface GlobalAuxRecord {
  readonly owner: MobileOwner;
  readonly contentVersion: string;
  readonly data: MobileAuxFacts;
}

/** A reply whose facts are complete. */
export type Materialized<Reply extends MobileResource<string>> = Reply & { readonly aux: CachedAux };

export const sameOwner = (a: MobileOwner | undefined, b: MobileOwner) => a?.boot === b.boot && a.scope === b.scope;

/** The reply's complete facts, and the engine's own to keep; null when the reply says nothing of those. */
export function materializeAuxReply(
  cached: GlobalAuxRecord | undefined,
  { aux, owner }: Pick<MobileResource<string>, 'aux' | 'owner'>,
): { readonly aux: CachedAux; readonly global: GlobalAuxRecord | null } {
  if (aux.global === undefined) return { aux, global: null };
  const { contentVersion } = aux.global;
  const global =
    aux.global.status === 'snapshot' ? { owner, contentVersion, data: aux.global.data } : heldGlobal(cached, owner, contentVersion);
  const { todo, queue } = aux.active ?? {};
  return { global, aux: { ...global.data, ...(todo && { todo }), ...(queue && { queue }) } };
}

/** Lists and windows take in replies whose facts are complete. */
export const completeAux = (aux: MobileAux): CachedAux => (aux.global === undefined ? aux : miss('aux_missing'));

function heldGlobal(cached: GlobalAuxRecord | undefined, owner: MobileOwner, contentVersion: string): GlobalAuxRecord {
  if (cached === undefined) return miss('aux_missing');
  if (!sameOwner(cached.owner, owner)) return miss('owner');
  if (cached.contentVersion !== contentVersion) return miss('version');
  return isGlobalData(cached.data) ? cached : miss('body_invalid');
}

function isGlobalData(data: unknown): boolean {
  if (!isRecord(data)) return false;
  const { statuses, workspace, permissions, questions } = data;
  return (
    isRecord(statuses) &&
    isRecord(workspace) &&
    [permissions, questions].every((entries) => Array.isArray(entries) && entries.every(isRecord)) &&
    ['todo', 'queue', 'global', 'active'].every((name) => !(name in data))
  );
}
