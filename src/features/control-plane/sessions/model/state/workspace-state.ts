// The computer's workspaces as the phone shows them, and the one that new sessions work in.
import { codedError } from '../../../../../../lib/coded-error';
import type { Locals } from '../../../../../../lib/transition';
import { DOMAIN_FIELDS } from '../../../core/state';
import type { DataFields, WorkspaceData, WorkspaceMetaEntry } from '../../../core/state';
import { defineStateDomain, retiresPc } from '../../../core/state-domain';
import type { DataPatch, Guard } from '../../../core/state-domain';

export interface WorkspaceDisplay {
  readonly current: string;
  /** Newest first. */
  readonly recents: readonly string[];
  readonly meta: Readonly<Record<string, WorkspaceMetaEntry>>;
}

type WorkspaceField = (typeof DOMAIN_FIELDS.workspace)[number];
type Change = (own: Readonly<Pick<DataFields, WorkspaceField>>) => DataPatch<WorkspaceField>;

interface Intent {
  readonly change: Change;
  /** What the display shows when the change also leaves a computer; otherwise the configured workspace. */
  readonly path?: string;
  /** Runs after the commit. */
  readonly commitDisplay?: (() => void) | undefined;
}

interface Local {
  readonly newComputer: boolean;
  readonly commitDisplay: (() => void) | undefined;
}

interface OwnerRuntime {
  resetDisplayOwner(): void;
  resetActions(): void;
}

const shown = ({ current, recents, meta }: WorkspaceDisplay) => ({
  currentWorkspacePath: current,
  workspaceRecents: recents,
  workspaceMeta: meta,
});
const empty = (path: string): WorkspaceData => ({
  currentWorkspacePath: path,
  workspaceRecents: [],
  workspaceMeta: {},
  vcsByWorkspace: {},
});

export function createWorkspaceState() {
  let runtime: OwnerRuntime | undefined;

  const domain = defineStateDomain<Intent, Local>()({
    name: 'workspace',
    fields: DOMAIN_FIELDS.workspace,
    resets: ['pc'],
    plan({ own, intent, resets }) {
      const cleared = retiresPc(resets) ? empty(intent?.path ?? own['runtimeConfig.workspacePath']) : {};
      const newComputer = resets.length > 0;
      const local = newComputer || intent?.commitDisplay !== undefined ? { newComputer, commitDisplay: intent?.commitDisplay } : undefined;
      return { patch: { ...cleared, ...intent?.change({ ...own, ...cleared }) }, local };
    },
  });

  return {
    registration: domain.registration,
    update: (change: Change, guard?: Guard) => domain.command({ change }, guard),
    /** The user chose a workspace: `display` is what the phone shows from now on. */
    select: (path: string, display: WorkspaceDisplay, guard?: Guard, commitDisplay?: () => void) =>
      domain.command({ change: () => ({ 'runtimeConfig.workspacePath': path, ...shown(display) }), path, commitDisplay }, guard),
    /** Where engine calls go, before the computer has said what it shows. */
    configureHint: (path: string, guard?: Guard) =>
      domain.command({ change: () => ({ 'runtimeConfig.workspacePath': path }), path }, guard),
    clearBinding: (path = '', guard?: Guard) =>
      domain.command({ change: () => ({ 'runtimeConfig.workspacePath': path, ...empty(path) }), path }, guard),
    /** Without `changed` only `commitDisplay` runs: the source of an unchanged display still counts. */
    display: (display: WorkspaceDisplay, guard?: Guard, changed = true, commitDisplay?: () => void) =>
      domain.command({ change: () => (changed ? shown(display) : {}), commitDisplay }, guard),
    bindOwnerRuntime(owner: OwnerRuntime) {
      if (runtime !== undefined) throw codedError('workspace_state_already_bound');
      runtime = owner;
    },
    applyLocal(locals: Locals) {
      const local = domain.localOf(locals);
      if (local?.newComputer === true) {
        runtime?.resetDisplayOwner();
        runtime?.resetActions();
      }
      local?.commitDisplay?.();
    },
  };
}
export type WorkspaceState = ReturnType<typeof createWorkspaceState>;
