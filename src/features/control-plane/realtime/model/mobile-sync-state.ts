// How far the phone is in step with the computer, and which of the two protocols the computer speaks.
import { codedError } from '../../../../../lib/coded-error';
import type { Locals } from '../../../../../lib/transition';
import { DOMAIN_FIELDS } from '../../core/state';
import type { MobileSyncData } from '../../core/state';
import { defineStateDomain, layerChange, retiresPc } from '../../core/state-domain';
import type { Guard } from '../../core/state-domain';
import type { RealtimeCursor } from '../realtime-cursor';

type Status = MobileSyncData['realtimeSyncStatus'];
type Intent = { readonly status: Status } | { readonly modern: boolean } | { readonly aheadMs: number } | 'nonce';

interface Local {
  readonly modern: boolean;
  readonly leavesComputer: boolean;
}

interface OwnerRuntime {
  /** Forgets what was synced with the computer that is being left. */
  resetOwnerFacts(): void;
  resetCheckpointFacts(): void;
}

export function createMobileSyncState() {
  let modern = false;
  let cursor: RealtimeCursor | null = null;
  let cut: { readonly boot: string; readonly seq: number; wasNeeded: boolean } | undefined;
  let runtime: OwnerRuntime | undefined;

  const domain = defineStateDomain<Intent, Local>()({
    name: 'mobile-sync',
    fields: DOMAIN_FIELDS.mobileSync,
    resets: ['pc', 'realtimeScope'],
    plan({ own, intent, resets }) {
      const scope = layerChange(resets, 'realtimeScope');
      const strays = cursor !== null && scope !== undefined && scope.next !== cursor.scope;
      const leavesComputer = retiresPc(resets);
      const left = { ...(strays && ({ realtimeSyncStatus: 'idle' } as const)), ...(leavesComputer && { computerAheadMs: 0 }) };
      const local = leavesComputer ? { modern, leavesComputer } : undefined;
      if (intent === undefined) return { patch: left, local };
      if (intent === 'nonce') return { patch: { ...left, realtimeSyncNonce: own.realtimeSyncNonce + 1 }, local };
      if ('status' in intent) return { patch: { ...left, realtimeSyncStatus: intent.status }, local };
      if ('aheadMs' in intent) return { patch: { ...left, computerAheadMs: intent.aheadMs }, local };
      return { patch: left, local: { modern: intent.modern, leavesComputer } };
    },
  });

  return {
    registration: domain.registration,
    publishStatus: (status: Status, guard?: Guard) => domain.command({ status }, guard),
    bumpNonce: () => domain.command('nonce'),
    setComputerAhead: (aheadMs: number, guard?: Guard) => domain.command({ aheadMs }, guard),
    setProfile: (isModern: boolean, guard?: Guard) => domain.command({ modern: isModern }, guard),
    /** Whether the computer speaks the newer protocol, as far as the phone knows. */
    isModern: () => modern,
    /** The same once the change with these local values is through. */
    candidateProfile: (locals: Locals) => domain.localOf(locals)?.modern ?? modern,
    /** Whose events are applied right now, and how far; null for nobody's. */
    cursor: () => cursor,
    holdCursor(next: RealtimeCursor | null) {
      cursor = next;
    },
    /** From now on the phone shows what the computer said at this event. */
    showCut(boot: string, seq: number) {
      cut = { boot, seq, wasNeeded: false };
    },
    /** Whether the event, which came late, is part of that. */
    isPast(boot: string | null, seq = Infinity): boolean {
      if (cut === undefined || cut.boot !== boot || seq > cut.seq) return false;
      cut.wasNeeded = true;
      return true;
    },
    /** Whether `isPast` has left something out since: what could not be brought to the cut after all lacks that. */
    hasLeftOut: () => cut?.wasNeeded === true,
    bindOwnerRuntime(owner: OwnerRuntime) {
      if (runtime !== undefined) throw codedError('mobile_sync_state_already_bound');
      runtime = owner;
    },
    applyLocal(locals: Locals) {
      const local = domain.localOf(locals);
      if (local === undefined) return;
      if (local.leavesComputer) {
        runtime?.resetOwnerFacts();
        runtime?.resetCheckpointFacts();
      }
      modern = local.modern;
    },
  };
}
