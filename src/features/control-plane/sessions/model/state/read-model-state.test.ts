import { describe, expect, it } from 'vitest';
import { createDomainStore, testConfig } from '../../../../../../tests/domain-store';
import { addOptimisticUser } from '../projection/optimistic-user';
import { createLiveProjection } from '../projection/session-projection';
import type { SessionProjection } from '../projection/session-projection';

const model = (modelId: string) => ({ providerId: 'p', modelId });
const authority = { owner: 'pc', streamScope: 'stream', readScope: 'all', boot: 'b1', seq: 10 };
const listed = (id: string, modelId: string, thinkingLevel = 'low') => ({
  id,
  model: model(modelId),
  thinkingLevel,
  createdMs: 1,
  updatedMs: 2,
});
const withBubble = (localId: string) => (projection?: SessionProjection) =>
  addOptimisticUser(projection ?? createLiveProjection(), { localId, text: localId, ts: 1 });

describe('the session read model', () => {
  it('plans every publication on the session as the one before has left it', async () => {
    const { domains, submit, read } = createDomainStore();
    const { sessions } = domains;
    await Promise.all([
      submit(sessions.publishSession('s1', withBubble('one'), { activate: true })),
      submit(sessions.publishSession('s1', withBubble('two'))),
    ]);
    expect(sessions.readProjection('s1')?.optimistic.map(({ text }) => text)).toEqual(['one', 'two']);
    expect(read().activeSessionRows.map(({ id }) => id)).toEqual(['h_sending_one', 'h_sending_two']);

    const shown = read();
    await submit(sessions.publishSession('s2', withBubble('elsewhere')));
    await submit(
      sessions.publishSession(
        's1',
        () => undefined,
        {},
        () => false,
      ),
    );
    expect(read()).toBe(shown);
    await submit(sessions.publishSession('s1', () => undefined));
    expect(read()).toMatchObject({ activeSessionId: 's1', activeSessionRows: [], activeTailStatus: null });
    expect([read().activeSessionExtras === sessions.emptyExtras, sessions.listProjectionIds()]).toEqual([true, ['s2']]);
  });

  it('takes models from a list only where the phone knows nothing newer', async () => {
    const { domains, submit, read } = createDomainStore();
    const { sessions } = domains;
    const models = () => Object.fromEntries(Object.entries(read().sessionModelById).map(([id, { modelId }]) => [id, modelId]));
    sessions.noteAppliedSequence('ahead', 11);
    await submit(sessions.installMetadata([listed('s1', 'a'), listed('ahead', 'a')], authority));
    expect([models(), sessions.sessionTimes('ahead')]).toEqual([{ s1: 'a' }, undefined]);

    await submit(sessions.patchRuntime('s1', { model: model('live') }, 'pc', 'stream'));
    await submit(sessions.installMetadata([listed('s1', 'older', 'high')], { ...authority, seq: 9 }));
    expect([models(), read().sessionThinkingById]).toEqual([{ s1: 'live' }, { s1: 'low' }]);
    await submit(sessions.installMetadata([listed('s1', 'restarted')], { ...authority, boot: 'b2', seq: 1 }));
    expect(models()).toEqual({ s1: 'restarted' });
    await submit(sessions.removeRuntime('s1'));
    expect([models(), read().sessionThinkingById]).toEqual([{}, {}]);
  });

  it('keeps a session under its computer, whatever the workspace', async () => {
    const { domains, submit } = createDomainStore({
      accountUser: { id: 'ann', name: '', email: '' },
      runtimeConfig: { ...testConfig, deviceId: 'pc1', workspacePath: '/one' },
    });
    await submit(domains.sessions.publishSession('s1', createLiveProjection));
    await submit(domains.workspace.configureHint('/two'));
    expect(domains.sessions.listProjectionIds()).toEqual(['s1']);
    expect(domains.sessions.readProjection('s1')).toBeDefined();
  });
});
