import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { RequestBudget } from '../../../../lib/request-budget';
import { createDomainStore, testConfig } from '../../../../tests/domain-store';
import { createIntentScope } from './intent-scope';

function createPhone() {
  const { domains, store, submit } = createDomainStore({
    accountUser: { id: 'ann', name: '', email: '' },
    runtimeConfig: { ...testConfig, deviceId: 'pc1', workspacePath: '/one' },
  });
  const phone = { logins: 0, listeners: 0 };
  const lifecycle = new AbortController();
  const intents = createIntentScope({
    read: store.getState,
    normalizeConfig: (config) => ({ ...testConfig, ...config, environment: 'production' }),
    authentication: { read: () => phone.logins },
    subscribe(listener) {
      phone.listeners++;
      const leave = store.subscribe(listener);
      return () => {
        phone.listeners--;
        leave();
      };
    },
    signal: lifecycle.signal,
  });
  return { phone, intents, lifecycle, domains, submit };
}

const clock = createManualClock();
const inTime = new RequestBudget(clock, 1000);
const cancelled = expect.objectContaining({ name: 'AbortError', message: 'intent_scope_cancelled' });

it('stays with its workspace and ends with its computer', async () => {
  const { phone, intents, domains, submit } = createPhone();
  const intent = intents.captureIntent('', inTime);
  intent.resolveDirectory('/one');
  intent.resolveDirectory('/two');
  await submit(domains.workspace.configureHint('/two'));
  intent.assertCurrent();
  expect(intent.scope).toMatchObject({ accountId: 'ann', deviceId: 'pc1', directory: '/one' });
  expect(() => intents.captureIntent('/two', inTime, intent.scope)).toThrow('outbox_scope_mismatch');

  await submit(domains.device.configureDevice({ deviceId: 'pc2', pcBaseUrl: '' }));
  expect(intent.controller.signal.aborted).toBe(true);
  await submit(domains.device.configureDevice({ deviceId: 'pc1', pcBaseUrl: '' }));
  expect(() => intent.assertCurrent()).toThrow(cancelled);
  intent.dispose();
  expect(phone.listeners).toBe(0);
});

it('ends with the login, the caller and the runtime, and tells that apart from a lack of time', async () => {
  const { phone, intents, lifecycle } = createPhone();
  const late = intents.captureIntent('/one', new RequestBudget(clock, 10));
  await clock.advance(10);
  expect(() => late.assertCurrent()).toThrow('request_timeout');
  expect(() => intents.captureIntent('/one', inTime, undefined, AbortSignal.abort()).assertCurrent()).toThrow(cancelled);

  const before = intents.captureIntent('/one', inTime);
  phone.logins++;
  expect([before.isCurrent(), intents.captureIntent('/one', inTime).isCurrent()]).toEqual([false, true]);
  lifecycle.abort();
  expect(() => intents.captureIntent('/one', inTime).assertCurrent()).toThrow(cancelled);
});
