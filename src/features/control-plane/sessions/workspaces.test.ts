import { describe, expect, it } from 'vitest';
import { connectedSeed, openCore } from '../../../../tests/core';
import { connectedPhone } from '../../../../tests/whole-phone';
import { liveFacts } from '../realtime/live-facts';
import { createCheckpointRuntime } from '../storage/checkpoints/checkpoints';
import { CHECKPOINT_SELECTIONS } from '../storage/model/checkpoint-selections';
import { createWorkspaceActions } from './workspaces';

const shownAt = (path: string) => ({ currentWorkspacePath: path, workspaceRecents: [path], workspaceMeta: {} });

function open() {
  const world = openCore({ seed: { ...connectedSeed, ...shownAt('/a') } });
  const { core } = world;
  const checkpoints = createCheckpointRuntime(core);
  const answers: (() => unknown)[] = [];
  const asked: string[] = [];
  const calls = new Proxy(
    {},
    {
      get:
        (_, method: string) =>
        (...args: readonly unknown[]) =>
          Promise.resolve(asked.push(JSON.stringify([method, ...args]))),
    },
  );
  /** The computer answers what a test has laid ready. */
  const ask = async (question: (to: never) => unknown) => {
    question(calls as never);
    await Promise.resolve();
    return answers.shift()?.();
  };
  const computer = { read: ask, write: ask } as never;
  const later = { conversations: new Proxy({}, { get: (_, method: string) => () => void asked.push(method) }) as never };
  return {
    ...world,
    answers,
    asked,
    workspaces: createWorkspaceActions(core, { computer, checkpoints, later }),
    kept: () => checkpoints.load(core.cacheOwner() ?? '', CHECKPOINT_SELECTIONS.workspaceDisplay),
  };
}
const refuse = () => {
  throw new Error('refused');
};

describe('workspaces', () => {
  it('are marked at once, and take back what the computer refuses', async () => {
    const { workspaces, answers, asked, read, kept, core } = open();
    await workspaces.patchWorkspaceMeta('/a/', { pinned: 5, folded: true });
    expect([read().workspaceMeta, asked]).toEqual([
      { '/a': { pinned: 5, folded: true } },
      ['["patchWorkspaceMeta","/a",{"pinned":5,"folded":true}]'],
    ]);
    expect(await kept()).toMatchObject({ version: 1, workspace: { current: '/a', meta: { '/a': { pinned: 5 } } } });

    answers.push(refuse);
    const refused = workspaces.patchWorkspaceMeta('/a', { pinned: null });
    expect(read().workspaceMeta).toEqual({ '/a': { folded: true } });
    await expect(refused).rejects.toThrow('refused');
    expect(read().workspaceMeta).toEqual({ '/a': { pinned: 5, folded: true } });

    answers.push(refuse);
    const late = workspaces.patchWorkspaceMeta('/a', { pinned: null, folded: null });
    await core.submit([core.domains.workspace.display((shown) => ({ ...shown, current: '/b' }))]);
    await expect(late).rejects.toThrow('refused');
    expect([read().currentWorkspacePath, read().workspaceMeta]).toEqual(['/b', {}]);
  });

  it('are chosen once the computer agrees; of two choices the later one counts', async () => {
    const { workspaces, answers, asked, read, kept } = open();
    answers.push(
      () => ({ current: '/first' }),
      () => ({ current: '/real' }),
      () => [{ type: 'git', repoName: 'lanterns', branch: 'main' }, null],
    );
    const overtaken = workspaces.selectWorkspaceDirectory('/first');
    const chosen = workspaces.selectWorkspaceDirectory('/link');
    await expect(overtaken).rejects.toMatchObject({ name: 'AbortError' });
    expect(await chosen).toEqual({ current: '/real' });
    expect(read()).toMatchObject({
      currentWorkspacePath: '/real',
      workspaceRecents: ['/real', '/a'],
      runtimeConfig: { workspacePath: '/real' },
    });
    expect(await kept()).toMatchObject({ workspace: { current: '/real' } });
    expect(asked).toContain('refreshSelectedWorkspace');
    await workspaces.probeWorkspaceVcs(' /real ');
    expect([read().vcsByWorkspace, asked.filter((call) => call.includes('Vcs'))]).toEqual([
      { '/real': [{ type: 'git', repoName: 'lanterns', branch: 'main' }] },
      ['["getWorkspaceVcs","/real"]'],
    ]);
    await expect(workspaces.selectWorkspaceDirectory(' ')).rejects.toThrow('请选择工作目录');
  });

  it('come back from the first copy that can be read', async () => {
    const { workspaces, read, core, kept } = open();
    const checkpoints = createCheckpointRuntime(core);
    const owner = core.cacheOwner() ?? '';
    const tooLong = { current: '/'.repeat(32_769), recents: [] };
    await checkpoints.commit(owner, liveFacts(core, { checkpoints } as never, { boot: 'b', scope: 's', seq: 1 }));
    await checkpoints.commit(owner, [{ domain: 'workspace', key: 'display', data: { version: 1, workspace: tooLong } }]);
    await core.submit([core.domains.workspace.display(() => ({ current: '/b', recents: [], meta: {} }))]);
    await workspaces.primeFromCache();
    expect([read().currentWorkspacePath, await kept()]).toEqual(['/a', { version: 1, workspace: tooLong }]);
  });
});

it('hears of the version control of a workspace although the first question is lost, and another session opened meanwhile', async () => {
  const { clock, world, phone, resting } = await connectedPhone();
  const directory = phone.state().conversations.find(({ id }) => id === resting[0])?.directory ?? '';
  const mend = world.faults.add({ path: 'vcs', lose: 'request' });
  await phone.finish(phone.state().probeWorkspaceVcs(directory));
  mend();
  world.faults.add({ path: 'vcs', replyMs: 500, times: 1 });
  const probe = phone.state().probeWorkspaceVcs(directory);
  await clock.advance(100);
  void phone.state().setActiveSession(resting[0] ?? null);
  await phone.finish(probe);
  expect(phone.state().vcsByWorkspace[directory]).toMatchObject([{}]);
});
