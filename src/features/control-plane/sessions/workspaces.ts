// The computer's workspaces: what the user changes of them, and what is kept of them for the next start.
//
// What the computer tells of them goes into the change that it came with: `domains.workspace.display`.
import { abortError, codedError, isAbort, tellUser } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { fieldsOf, isName, listOf, nameOr, textOr } from '../../../../lib/json';
import { entryOf, withEntry, withoutEntry } from '../../../../lib/records';
import { sameFact } from '../../../../lib/same-fact';
import { createSerialQueue } from '../../../../lib/serial-queue';
import { requireCommitted } from '../../../../lib/transition';
import { sameWorkspaceKey, workspaceKeyOf } from '../../../../shared/agent-contract/workspace-key';
import { homeWorkspace } from '../catalog/model/home-default';
import { identityOf } from '../core/snapshot-owner';
import type { VersionControlEntry, WorkspaceMetaEntry } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { CHECKPOINT_SELECTIONS } from '../storage/model/checkpoint-selections';
import { connectedPcPlatform } from './model/session-groups';
import { readWorkspaceDisplay, withCurrentWorkspace, type WorkspaceDisplay } from './model/workspace-display';

/** Null takes a mark away. */
export type WorkspaceMetaPatch = { readonly [Mark in keyof WorkspaceMetaEntry]?: WorkspaceMetaEntry[Mark] | null };

const SUPERSEDED = 'workspace_selection_superseded';
const NOT_KEPT = '工作区私有缓存持久化失败（本轮未落盘）';

/** An older computer cannot say; whoever did not answer is asked again on the next road. */
const noneUnlessLost = (error: unknown): readonly unknown[] => {
  if (typeof fieldsOf(error)['status'] !== 'number') throw error;
  return [];
};

export function createWorkspaceActions(core: Core, ask: Ask<'computer' | 'checkpoints', 'conversations'>) {
  const { domains, read, submit, subscribe, reading, active, authentication, cacheOwner, gates, log, deps } = core;
  const { workspace } = domains;
  const probing = new Set<string>();
  const carries = createSerialQueue();
  let selections = 0;

  // What was written at home goes along, whoever has chosen another one. What cannot stays.
  subscribe((state, before) => {
    const [from, to] = [homeWorkspace(before), homeWorkspace(state)];
    if (from === to || state.runtimeConfig.deviceId !== before.runtimeConfig.deviceId) return;
    carries.run(() => deps.drafts.carryHomeDraft(identityOf(state), from, to)).catch(() => undefined);
  });

  const pcPlatform = () => connectedPcPlatform(read());

  const keep = async (owner: string | null, failure = NOT_KEPT) => {
    try {
      if (owner !== null) await ask.checkpoints.commit(owner, [workspace.snapshotUpdate(read())]);
    } catch {
      if (active()) log('probe', failure, false);
    }
  };

  /** Answers the revision in which it is shown; null when something newer is. */
  const show = async (derive: (shown: WorkspaceDisplay) => WorkspaceDisplay, since?: number): Promise<number | null> => {
    let revision: number | null = null;
    const onShown = () => {
      revision = workspace.revision();
    };
    await submit([workspace.display(derive, { since, onShown })]);
    return revision;
  };

  const workspaces = {
    /** Pins, folds or removes a workspace. What the computer refuses is taken back, unless something newer is shown by then. */
    async patchWorkspaceMeta(path: string, patch: WorkspaceMetaPatch): Promise<void> {
      const owner = cacheOwner();
      if (owner === null) throw codedError('workspace_owner_missing');
      const { currentWorkspacePath, workspaceRecents: recents, workspaceMeta: meta, runtimeConfig } = read();
      const current = currentWorkspacePath || runtimeConfig.workspacePath;
      if (current === '') throw codedError('workspace_scope_changed');
      const key = workspaceKeyOf(path, pcPlatform());
      const since = await show((shown) => ({ ...shown, current, meta: patched(shown.meta, key, patch) }));
      if (since === null) throw codedError('workspace_scope_changed');
      try {
        await ask.computer.write<unknown>(
          (calls) => calls.patchWorkspaceMeta(key, patch),
          async () => {
            const view = readWorkspaceDisplay(await ask.computer.read((calls) => calls.getWorkspace()));
            return view !== null && sameFact(patched(view.meta, key, patch), view.meta) ? view : undefined;
          },
        );
      } catch (error) {
        if ((await show(() => ({ current, recents, meta }), since)) !== null) await keep(owner, '工作区显示回滚尚未落盘，保留原件等待校订');
        throw error;
      }
      if (workspace.revision() === since) await keep(owner);
    },

    /** The workspaces as the computer has them, or what is newer. */
    async loadWorkspaceView(): Promise<WorkspaceDisplay> {
      const [owner, since] = [cacheOwner(), workspace.revision()];
      const view = readWorkspaceDisplay(await ask.computer.read((calls) => calls.getWorkspace()));
      if (view !== null && (await show(() => view, since)) !== null) await keep(owner);
      const { currentWorkspacePath: current, workspaceRecents: recents, workspaceMeta: meta } = read();
      return { current, recents, meta };
    },

    listWorkspaceDirectories: (path: string) => ask.computer.read((calls) => calls.listFsDirs(path)),
    createWorkspaceDirectory: (path: string) =>
      ask.computer.write<unknown>(
        (calls) => calls.createWorkspaceDir(path),
        // The directory around it names it. One that was there before is refused.
        async () => {
          const { dirs } = await ask.computer.read((calls) => calls.listFsDirs(path.replace(/(?<=[/\\])[^/\\]*$/, '')));
          return dirs.find((one) => sameWorkspaceKey(one.path, path, pcPlatform()));
        },
      ),

    /** New sessions work there from now on. Of two choices the later one counts. */
    async selectWorkspaceDirectory(path: string): Promise<{ readonly current: string }> {
      if (path.trim() === '') throw tellUser('请选择工作目录');
      const [owner, login, selection] = [cacheOwner(), authentication.read(), ++selections];
      const isCurrent = () => active() && selection === selections && login === authentication.read() && owner === cacheOwner();
      const job = startJob(isCurrent, SUPERSEDED);
      workspace.outdateReads();
      const since = workspace.revision();
      const answer = await ask.computer.write<unknown>(
        (calls) => calls.setWorkspace(path),
        async () => {
          const view = await ask.computer.read((calls) => calls.getWorkspace());
          return sameWorkspaceKey(textOr(view.current, ''), path, pcPlatform()) ? view : undefined;
        },
      );
      const { current } = fieldsOf(job.take(answer));
      const chosen = nameOr(current, path);
      const isShown = () => read().currentWorkspacePath === chosen;
      if (workspace.revision() !== since && !isShown()) {
        // Another one was chosen since, or the line tells of an earlier choice only now.
        job.take(await workspaces.loadWorkspaceView());
        if (!isShown()) throw abortError(SUPERSEDED);
      }
      requireCommitted(await submit([workspace.select(withCurrentWorkspace(chosen, pcPlatform()), {}, isCurrent)]), SUPERSEDED);
      ask.later.conversations.refreshSelectedWorkspace();
      job.take(await deps.storage.saveRuntimeConfig(read().runtimeConfig));
      job.take(await keep(owner));
      void workspaces.probeWorkspaceVcs(chosen);
      return { current: chosen };
    },

    /** Asks once under which version control a workspace is. */
    async probeWorkspaceVcs(path: string): Promise<void> {
      const directory = path.trim();
      const owner = cacheOwner();
      const probe = `${owner} ${directory}`;
      if (directory === '' || entryOf(read().vcsByWorkspace, directory) !== undefined || probing.has(probe)) return;
      probing.add(probe);
      let isCutOff = false;
      try {
        const job = reading();
        const found = await ask.computer.read((calls) => calls.getWorkspaceVcs(directory).catch(noneUnlessLost));
        const entries = listOf(job.take(found)).flatMap(versionControlOf);
        await submit([
          workspace.update(({ vcsByWorkspace }) => ({ vcsByWorkspace: withEntry(vcsByWorkspace, directory, entries) }), job.isCurrent),
        ]);
      } catch (error) {
        // Another session was opened meanwhile, perhaps in the same workspace. After a failure whoever asks next tries again.
        isCutOff = isAbort(error) && active() && owner === cacheOwner() && gates.isForeground();
      } finally {
        probing.delete(probe);
      }
      if (isCutOff) await workspaces.probeWorkspaceVcs(path);
    },

    /** Shows what was kept, until the computer tells more. The first copy that can be read counts. */
    async primeFromCache(): Promise<void> {
      const owner = cacheOwner();
      if (owner === null) return;
      const since = workspace.revision();
      const { workspaceDisplay, liveAux, syncGlobalAux, syncList } = CHECKPOINT_SELECTIONS;
      const copies = [
        [workspaceDisplay, (data: unknown) => (fieldsOf(data)['version'] === 1 ? fieldsOf(data)['workspace'] : undefined)],
        [liveAux, (data: unknown) => fieldsOf(data)['workspace']],
        [syncGlobalAux, (data: unknown) => fieldsOf(fieldsOf(data)['data'])['workspace']],
        [syncList, (data: unknown) => fieldsOf(fieldsOf(data)['aux'])['workspace']],
      ] as const;
      for (const [copy, workspaceOf] of copies) {
        const data = await ask.checkpoints.load(owner, copy).catch(() => undefined);
        if (workspace.revision() !== since) return;
        const kept = readWorkspaceDisplay(workspaceOf(data));
        if (kept === null) continue;
        await show(() => kept, since);
        return;
      }
    },
  };
  return workspaces;
}

function patched(meta: WorkspaceDisplay['meta'], key: string, patch: WorkspaceMetaPatch): WorkspaceDisplay['meta'] {
  const marks = Object.entries({ ...entryOf(meta, key), ...patch }).filter(([, mark]) => mark !== null);
  return marks.length === 0 ? withoutEntry(meta, key) : withEntry(meta, key, Object.fromEntries(marks));
}

/** How the computer tells of a repository. One of no known kind is none. */
function versionControlOf(value: unknown): readonly VersionControlEntry[] {
  const { type, repoName, branch } = fieldsOf(value);
  return isName(type) ? [{ type, repoName: textOr(repoName, ''), branch: textOr(branch, '') }] : [];
}
