import { describe, expect, it } from 'vitest';
import { createDomainStore, testConfig } from '../../../../tests/domain-store';
import { ALL_DATA_PATHS } from '../core/state';
import type { AgentCatalog, RuntimeData } from '../core/state';
import { RealtimeCursor } from '../realtime/realtime-cursor';
import { createLiveProjection } from '../sessions/model/projection/session-projection';
import type { Conversation } from '../sessions/model/state/conversation';

const user = { id: 'ann', name: 'Ann', email: '' };
const tokens = { accessToken: 'access', refreshToken: 'refresh' };
const agentCatalog: AgentCatalog = {
  version: 1,
  contentHead: { models: 'm', providers: 'p', defaults: 'd' },
  defaults: { status: 'unset', selection: null, thinkingLevel: null },
  providers: [],
  models: [],
};
const row = (id: string, updatedAt = '2027-01-01') => ({ id, updatedAt }) as Conversation;

/** Signed in, with one session of the chosen computer on screen. */
async function atWork() {
  const test = createDomainStore();
  const { account, device, workspace, conversations, sessions, interaction, catalog } = test.domains;
  await test.submit(account.acceptSession(tokens, user, testConfig), device.clearBinding(true));
  await test.submit(device.restoreSelection({ deviceId: 'pc1', pcBaseUrl: '' }), workspace.configureHint('/one'));
  await test.submit(
    workspace.display(() => ({ current: '/one', recents: ['/one'], meta: {} })),
    conversations.update(() => ({ conversations: [row('s1')] })),
    sessions.publishSession('s1', createLiveProjection, { activate: true, model: { providerId: 'p', modelId: 'm' } }),
    interaction.update(() => ({ stopRequestsBySessionId: { s1: 1 } })),
    catalog.update(() => ({ agentCatalog })),
  );
  return test;
}

describe('the domains of the store', () => {
  it('own every field exactly once', () => {
    // The engine refuses a path without an owner or with two.
    const { read } = createDomainStore();
    expect(new Set(ALL_DATA_PATHS.map((path) => path.split('.')[0]))).toEqual(new Set(Object.keys(read())));
  });

  it('keep nothing of a computer that is left, whoever leaves it', async () => {
    const empty: Partial<RuntimeData> = {
      conversations: [],
      activeSessionId: null,
      activeSessionRows: [],
      sessionModelById: {},
      stopRequestsBySessionId: {},
      workspaceRecents: [],
      agentCatalog: null,
    };
    const first = await atWork();
    await first.submit(
      first.domains.device.restoreSelection({ deviceId: 'pc2', pcBaseUrl: '' }),
      first.domains.workspace.configureHint('/two'),
    );
    expect(first.read()).toMatchObject({ ...empty, currentWorkspacePath: '/two', deviceSelectionState: 'selected' });
    expect(first.domains.sessions.listProjectionIds()).toEqual([]);

    const second = await atWork();
    const { account, device, connection } = second.domains;
    await second.submit(
      account.acceptSession(tokens, { ...user, id: 'bob' }, testConfig),
      device.clearBinding(true),
      connection.loginReset(),
    );
    expect(second.read()).toMatchObject({ ...empty, selectedDeviceId: null, deviceSelectionState: 'loading', availableDevices: [] });
  });

  it('keep what is there when the first computer is chosen', async () => {
    const { domains, submit, read } = createDomainStore({ conversations: [row('s1')], accountUser: user });
    await submit(domains.device.restoreSelection({ deviceId: 'pc1', pcBaseUrl: '' }));
    expect(read().conversations.length).toBe(1);
  });

  it('refuse a state whose copies differ, and then change nothing', async () => {
    const { domains, submit, read } = await atWork();
    const before = read();
    const outcome = await submit(domains.device.configureDevice({ deviceId: 'pc2', pcBaseUrl: '' }), domains.hydration.ready());
    expect(outcome).toEqual({ status: 'invalid', reason: 'selected_device_mirror' });
    expect(read()).toBe(before);
  });

  it('sort pinned conversations first within the change that pins them', async () => {
    const { domains, submit, read } = createDomainStore({ conversations: [row('new', '2027-01-02'), row('old')] });
    const toggle = () => submit(domains.ui.togglePin('old'), domains.conversations.reorderPinned());
    await toggle();
    expect(read().conversations.map(({ id }) => id)).toEqual(['old', 'new']);
    await toggle();
    expect(read().conversations.map(({ id }) => id)).toEqual(['new', 'old']);
  });

  it('name another stream once the computer speaks the other protocol', async () => {
    const { domains, submit, read, clock } = await atWork();
    domains.sessions.noteAppliedSequence('s1', 7);
    domains.mobileSync.holdCursor(new RealtimeCursor({ scope: 'the old stream', sinks: () => [], onResync: () => undefined, clock }));
    await submit(domains.mobileSync.publishStatus('ready'));
    await submit(domains.mobileSync.setProfile(true), domains.sessions.profileChanged(true));
    expect([domains.mobileSync.isModern(), read().realtimeSyncStatus, domains.sessions.appliedSequence('s1')]).toEqual([true, 'idle', 0]);
    expect(read().activeSessionId).toBe('s1');
  });
});
