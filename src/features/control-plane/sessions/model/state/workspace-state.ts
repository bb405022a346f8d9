// The computer's workspaces as the phone shows them, and the one that new sessions work in. Of several sources the newest wins.
import { sameFact } from '../../../../../../lib/same-fact';
import type { Locals } from '../../../../../../lib/transition';
import { DOMAIN_FIELDS } from '../../../core/state';
import type { DataFields, WorkspaceData } from '../../../core/state';
import { defineStateDomain, retiresPc } from '../../../core/state-domain';
import type { DataPatch, Guard } from '../../../core/state-domain';
import { CHECKPOINT_SELECTIONS } from '../../../storage/model/checkpoint-selections';
import type { SnapshotWrite } from '../../../storage/model/snapshot-change';
import type { WorkspaceDisplay } from '../workspace-display';
import { followed, forgotten, isOutdated, type DisplaySource, type WorkspaceOrder } from '../workspace-order';

type WorkspaceField = (typeof DOMAIN_FIELDS.workspace)[number];
type Own = Readonly<Pick<DataFields, WorkspaceField>>;
type Change = (own: Own) => DataPatch<WorkspaceField>;

interface News {
  /** What `revision` answered before the workspace was read; absent for what is known only now. */
  readonly since?: number | undefined;
  readonly source?: DisplaySource | undefined;
  /** Runs once it is shown; not when something newer is. */
  readonly onShown?: (() => void) | undefined;
}

interface Intent {
  readonly change: Change;
  /** What is shown when the change also leaves a computer; otherwise the configured workspace. */
  readonly path?: string;
  /** The change counts only if nothing newer is shown. */
  readonly news?: News;
}

interface Local {
  readonly newComputer: boolean;
  readonly news: (News & { readonly changed: boolean }) | undefined;
}

type Shown = Pick<WorkspaceData, 'currentWorkspacePath' | 'workspaceRecents' | 'workspaceMeta'>;
export const displayOf = ({ currentWorkspacePath: current, workspaceRecents: recents, workspaceMeta: meta }: Shown): WorkspaceDisplay => ({
  current,
  recents,
  meta,
});

export const emptyWorkspace = (path: string): WorkspaceData => ({
  currentWorkspacePath: path,
  workspaceRecents: [],
  workspaceMeta: {},
  vcsByWorkspace: {},
});

/** What did not change stays the very object that it was. */
const show = (own: Own, { current, recents, meta }: WorkspaceDisplay): Shown => ({
  currentWorkspacePath: current,
  workspaceRecents: sameFact(own.workspaceRecents, recents) ? own.workspaceRecents : recents,
  workspaceMeta: sameFact(own.workspaceMeta, meta) ? own.workspaceMeta : meta,
});

export function createWorkspaceState() {
  let order: WorkspaceOrder = { revision: 0, retired: [] };

  const domain = defineStateDomain<Intent, Local>()({
    name: 'workspace',
    fields: DOMAIN_FIELDS.workspace,
    resets: ['pc'],
    plan({ own, intent, resets }) {
      const cleared = retiresPc(resets) ? emptyWorkspace(intent?.path ?? own['runtimeConfig.workspacePath']) : {};
      const newComputer = resets.length > 0;
      const before = { ...own, ...cleared };
      const { news } = intent ?? {};
      if (news !== undefined && isOutdated(order, news.since, news.source))
        return { patch: cleared, local: { newComputer, news: undefined } };
      const change = intent?.change(before);
      const changed = news !== undefined && !sameFact(displayOf(before), displayOf({ ...before, ...change }));
      return { patch: { ...cleared, ...change }, local: { newComputer, news: news && { ...news, changed } } };
    },
  });

  return {
    registration: domain.registration,
    update: (change: Change, guard?: Guard) => domain.command({ change }, guard),
    /** To be noted before a workspace is read. */
    revision: () => order.revision,
    /** What is being read now does not count any more. */
    outdateReads() {
      order = { ...order, revision: order.revision + 1 };
    },
    /** Shows what `derive` makes of the shown workspaces. */
    display: (derive: (shown: WorkspaceDisplay) => WorkspaceDisplay, news: News = {}, guard?: Guard) =>
      domain.command({ change: (own) => show(own, derive(displayOf(own))), news }, guard),
    /** The same, and new sessions work there from now on. */
    select: (derive: (shown: WorkspaceDisplay) => WorkspaceDisplay, news: News = {}, guard?: Guard) =>
      domain.command(
        {
          change(own) {
            const display = derive(displayOf(own));
            return { ...show(own, display), 'runtimeConfig.workspacePath': display.current };
          },
          news,
        },
        guard,
      ),
    /** Where engine calls go, before the computer has said what it shows. */
    configureHint: (path: string, guard?: Guard) =>
      domain.command({ change: () => ({ 'runtimeConfig.workspacePath': path }), path }, guard),
    clearBinding: () => domain.command({ change: () => ({ 'runtimeConfig.workspacePath': '', ...emptyWorkspace('') }), path: '' }),

    /** What is kept of it for the next start. */
    snapshotUpdate: (state: Shown): SnapshotWrite => ({
      ...CHECKPOINT_SELECTIONS.workspaceDisplay,
      data: { version: 1, workspace: displayOf(state), ...(order.shown === undefined ? {} : { source: order.shown }) },
    }),

    applyLocal(locals: Locals) {
      const { newComputer, news } = domain.localOf(locals) ?? {};
      if (newComputer === true) order = forgotten(order);
      if (news === undefined) return;
      order = followed(order, news.changed, news.source);
      news.onShown?.();
    },
  };
}
