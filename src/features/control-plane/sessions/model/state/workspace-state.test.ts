import { describe, expect, it } from 'vitest';
import { createDomainStore, testConfig } from '../../../../../../tests/domain-store';
import type { DisplaySource } from '../workspace-order';

const user = { id: 'ann', name: '', email: '' };
const at = (current: string) => () => ({ current, recents: [current], meta: {} });

function open() {
  const { domains, submit, read } = createDomainStore({ accountUser: user, runtimeConfig: { ...testConfig, deviceId: 'pc1' } });
  const { workspace } = domains;
  return {
    workspace,
    submit,
    read,
    domains,
    /** What is shown after an event, a cut or a read has told of a workspace. */
    async hear(path: string, source?: DisplaySource, since?: number) {
      await submit(workspace.display(at(path), { source, since }));
      return read().currentWorkspacePath;
    },
  };
}

describe('the shown workspace', () => {
  it('is the one that the newest event of the present run tells of', async () => {
    const { hear, workspace, read } = open();
    const told: readonly (readonly [string, string, number, string])[] = [
      ['/a', 'b1', 5, '/a'],
      ['/older', 'b1', 4, '/a'],
      ['/same', 'b1', 5, '/same'],
      ['/restarted', 'b2', 1, '/restarted'],
      ['/late', 'b1', 900, '/restarted'],
    ];
    for (const [path, boot, seq, expected] of told) expect(await hear(path, { boot, seq })).toBe(expected);
    expect(workspace.snapshotUpdate(read()).data).toMatchObject({ workspace: { current: '/restarted' }, source: { boot: 'b2', seq: 1 } });
    await hear('/by hand');
    expect(workspace.snapshotUpdate(read()).data).not.toHaveProperty('source');
    expect(await hear('/late', { boot: 'b2', seq: 0 })).toBe('/by hand');
    for (let boot = 3; boot <= 34; boot++) await hear('/again', { boot: `b${boot}`, seq: 0 });
    expect([await hear('/b2', { boot: 'b2', seq: 9 }), await hear('/b1', { boot: 'b1', seq: 9 })]).toEqual(['/again', '/b1']);
  });

  it('is never one that was read before something else was shown, or on another computer', async () => {
    const { hear, workspace, submit, domains, read } = open();
    const since = workspace.revision();
    await hear('/chosen');
    expect(await hear('/read', undefined, since)).toBe('/chosen');
    const again = workspace.revision();
    await submit(domains.device.restoreSelection({ deviceId: 'pc2', pcBaseUrl: '' }), workspace.configureHint('/two'));
    expect(await hear('/of pc1', undefined, again)).toBe('/two');
    const shown = read();
    await hear('/two');
    await submit(workspace.select((display) => ({ ...display, current: '/three' }), { since: 0 }));
    expect([read().workspaceMeta === shown.workspaceMeta, read().runtimeConfig.workspacePath]).toEqual([true, '/two']);
  });
});
