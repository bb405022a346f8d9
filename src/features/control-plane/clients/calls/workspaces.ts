// The folders that the user works in on the computer, and the model with which new sessions begin there.
import { fieldsOf, isRecord, listOf, type JsonRecord, isName, textOr } from '../../../../../lib/json';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { decodeWorkspaceHomeDefault, WorkspaceHomeDefaultsError } from '../../catalog/model/workspace-home-default';
import { engineCalls } from './engine-caller';

interface HomeDefaultChoice {
  readonly model: ModelSelection;
  readonly thinkingLevel: string | null;
  /** The revision that the choice was made on. */
  readonly revision: number;
}

const LIMIT_MS = 5000;

async function readable<T>(call: Promise<T>): Promise<T> {
  try {
    return await call;
  } catch (error) {
    throw error instanceof SyntaxError ? new WorkspaceHomeDefaultsError('工作区默认配置响应格式错误，请重试') : error;
  }
}

export const workspaceCalls = engineCalls({
  async getWorkspace(pc) {
    const { current, recents, meta } = fieldsOf(await pc.inWorkspace('agentApi.getWorkspace', {}));
    return { current, recents: listOf(recents), meta: fieldsOf(meta) };
  },
  setWorkspace: (pc, path: string) => pc.inWorkspace('agentApi.setWorkspace', {}, { path }),
  patchWorkspaceMeta: (pc, path: string, patch: JsonRecord) => pc.inWorkspace('agentApi.patchWorkspaceMeta', {}, { path, ...patch }),
  getWorkspaceGit: async (pc, path: string) => fieldsOf(await pc.inWorkspace('pcRuntimeClient.getWorkspaceGit', { path }))['git'] ?? null,
  getWorkspaceVcs: async (pc, path: string) => fieldsOf(await pc.inWorkspace('pcRuntimeClient.getWorkspaceVcs', { path }))['vcs'] ?? [],
  createWorkspaceDir: (pc, path: string) => pc.inWorkspace('pcRuntimeClient.createWorkspaceDir', {}, { path }),
  async listFsDirs(pc, path: string) {
    const reply = fieldsOf(await pc.inWorkspace('pcRuntimeClient.listFsDirs', { path }));
    const { path: listed, parent, dirs } = reply;
    return {
      path: textOr(listed, path),
      /** Null at the top. */
      parent: textOr(parent, null),
      dirs: listOf(dirs).flatMap((entry) => {
        const { name, path: place } = fieldsOf(entry);
        return isName(name) && isName(place) ? [{ name, path: place }] : [];
      }),
    };
  },
  /** With what a new session of the workspace starts; null while nothing is set. */
  async getWorkspaceHomeDefault(pc, workspace: string, signal?: AbortSignal) {
    const options = { workspace, signal, timeoutMs: LIMIT_MS };
    const reply = await readable(pc.call('pcRuntimeClient.getWorkspaceHomeDefault', { workspace }, undefined, options));
    if (!isRecord(reply) || reply['ok'] !== true || !Object.hasOwn(reply, 'default'))
      throw new WorkspaceHomeDefaultsError('工作区默认配置读取失败');
    return reply['default'] === null ? null : decodeWorkspaceHomeDefault(reply['default']);
  },
  /** Not saved when it was changed elsewhere since; `current` is what holds now. */
  async putWorkspaceHomeDefault(pc, workspace: string, { model, thinkingLevel, revision }: HomeDefaultChoice, signal?: AbortSignal) {
    const choice = { workspace, model, thinkingLevel, baseRevision: revision };
    const options = { workspace, signal, timeoutMs: LIMIT_MS };
    const reply = await readable(pc.direct('pcRuntimeClient.putWorkspaceHomeDefault', {}, choice, options));
    const { ok, saved, current } = fieldsOf(reply);
    if (ok !== true || typeof saved !== 'boolean') throw new WorkspaceHomeDefaultsError('工作区默认配置未保存');
    return { saved, current: decodeWorkspaceHomeDefault(current) };
  },
});
