import { expect, it } from 'vitest';
import { createDomainStore, testConfig } from '../../../../../tests/domain-store';
import { outboxScopeOf } from '../../core/owner-keys';
import type { PendingFirstMessage } from './pending-first-message';

const scope = outboxScopeOf({ ...testConfig, accountId: 'ann', deviceId: 'pc1' }, '');
const inWorkspace = { ...scope, directory: '/one' };
const message: PendingFirstMessage = {
  status: 'creating',
  text: 'Hello',
  attachments: [],
  model: null,
  thinkingLevel: null,
  clientRequestId: 'cr_1',
  scope,
  originalOutboxDurable: false,
  since: 1,
  promptIssued: false,
};

it('follows the delivery of the message that is pending, and learns its workspace on the way', async () => {
  const { domains, submit, read } = createDomainStore();
  const { prompt } = domains;
  const pending = () => read().pendingFirstMessage;
  await submit(prompt.start(message));
  await submit(prompt.issued('cr_1', inWorkspace));
  expect(pending()).toEqual({ ...message, scope: inWorkspace, promptIssued: true });
  await submit(prompt.failed('cr_1', inWorkspace, { error: 'offline', isSaved: true, sessionId: 's1' }));
  expect(pending()).toMatchObject({ status: 'error', error: 'offline', sessionId: 's1' });
  await submit(prompt.ready('cr_1', inWorkspace, 's1'));
  expect(pending()).toStrictEqual({
    ...message,
    scope: inWorkspace,
    promptIssued: true,
    originalOutboxDurable: true,
    status: 'ready',
    sessionId: 's1',
    deliveryConfirmed: true,
  });

  const settled = pending();
  const others = [
    prompt.unconfirmed('cr_2', inWorkspace),
    prompt.unconfirmed('cr_1', { ...inWorkspace, directory: '/two' }),
    prompt.unconfirmed('cr_1', { ...inWorkspace, accountId: 'bob' }),
    prompt.restore({ ...message, text: 'older' }),
  ];
  for (const command of others) await submit(command);
  expect(pending()).toBe(settled);
  await submit(prompt.consume());
  expect(pending()).toBeNull();
});

it('goes with its computer, unless the same change restores another', async () => {
  for (const [command, left] of [
    ['ready', null],
    ['restore', { ...message, text: 'restored' }],
  ] as const) {
    const { domains, submit, read } = createDomainStore({
      accountUser: { id: 'ann', name: '', email: '' },
      selectedDeviceId: 'pc1',
      runtimeConfig: { ...testConfig, deviceId: 'pc1' },
      pendingFirstMessage: message,
    });
    const change =
      command === 'ready' ? domains.prompt.ready('cr_1', scope, 's1') : domains.prompt.restore({ ...message, text: 'restored' });
    await submit(domains.device.restoreSelection({ deviceId: 'pc2', pcBaseUrl: '' }), change);
    expect(read().pendingFirstMessage).toEqual(left);
  }
});
