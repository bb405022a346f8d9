// The names of the facts that keep the app in step with a computer, and which of them must survive when room is short.
import { workSessionKey } from '../../core/session-target';
import { controlSnapshotOwner } from './snapshot-format';
import type { SnapshotSelection } from './snapshot-format';

export const CHECKPOINT_SELECTIONS = {
  /** The list of conversations. */
  sessionsList: { domain: 'sessions', key: 'list' },
  syncList: { domain: 'sync-list', key: 'all' },
  syncAux: { domain: 'sync-aux', key: 'all' },
  syncGlobalAux: { domain: 'sync-global-aux', key: 'all' },
  workspaceDisplay: { domain: 'workspace', key: 'display' },
  dirtyFacts: { domain: 'sync', key: 'dirty-all' },
  receiptFacts: { domain: 'sync', key: 'receipts' },
  /** Up to which event the facts were written. */
  unopened: { domain: 'sync', key: 'unopened' },
  /** What waits for the user's answer, and the workspace of the moment. */
  liveAux: { domain: 'sync', key: 'live-aux' },
  deviceChoice: { domain: 'device-choice', key: 'selected' },
  catalogBootstrap: { domain: 'catalog', key: 'bootstrap-v1' },
  catalogModels: { domain: 'catalog', key: 'models-v1' },
} as const satisfies Readonly<Record<string, SnapshotSelection>>;

export const sessionSelection = (sessionId: string, ownerKey: string | null = null): SnapshotSelection => ({
  domain: 'session',
  key: workSessionKey(ownerKey, sessionId),
});
/** Every place where a session's copy may lie: older versions kept it elsewhere. */
export const copiesOfSession = (sessionId: string, ownerKey: string | null): readonly SnapshotSelection[] => [
  sessionSelection(sessionId, ownerKey),
  sessionSelection(sessionId),
];
/** Where the computer's own copies of stretches of sessions lie. */
export const WINDOWS = 'sync-window';
export const windowSelection = (geometryKey: string): SnapshotSelection => ({ domain: WINDOWS, key: geometryKey });

const { sessionsList, syncList, syncAux, syncGlobalAux, workspaceDisplay, dirtyFacts, receiptFacts } = CHECKPOINT_SELECTIONS;

/** What the list of conversations is built from again after a restart. */
export const MODERN_HYDRATION_SELECTIONS: readonly SnapshotSelection[] = [syncList, syncAux, syncGlobalAux, dirtyFacts, receiptFacts];

const alwaysProtected: readonly SnapshotSelection[] = [sessionsList, syncList, syncAux, syncGlobalAux, workspaceDisplay];

/** An entry of an owner that must not be given up for room. */
export interface ProtectedEntry extends SnapshotSelection {
  readonly owner: string;
}

/** The lists, and all of the sessions in use. */
export function controlFactProtection(
  owner: string | null,
  inUse: ReadonlySet<string>,
  windows: readonly { readonly sessionId: string; readonly geometryKey: string }[],
): readonly ProtectedEntry[] {
  if (!owner) return [];
  const selections = [
    ...alwaysProtected,
    ...Array.from(inUse, (id) => sessionSelection(id, owner)),
    ...windows.filter(({ sessionId }) => inUse.has(sessionId)).map(({ geometryKey }) => windowSelection(geometryKey)),
  ];
  return selections.map((selection) => ({ owner: controlSnapshotOwner(owner), ...selection }));
}
