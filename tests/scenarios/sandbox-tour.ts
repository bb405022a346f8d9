import { deepEqual, equal, ok } from 'node:assert/strict';
import { startSandbox } from '../../sandbox/main';
import type { Scenario } from './scenario';

/** A phone's first minute, spoken by hand over real ports. */
export const scenario: Scenario = {
  about: 'signs in at the sandbox, lists computers and sessions over real HTTP, prints the request log',
  async run({ say }) {
    const sandbox = await startSandbox({ seed: 1 });
    const { accountBaseUrl, serverBaseUrl } = sandbox.world.settings;
    let token = '';
    const ask = async (url: string, method = 'GET', body?: unknown) => {
      const reply = await fetch(url, {
        method,
        headers: { 'content-type': 'application/json', ...(token === '' ? {} : { authorization: `Bearer ${token}` }) },
        ...(body === undefined ? {} : { body: JSON.stringify(body) }),
      });
      return { status: reply.status, value: (await reply.json()) as Record<string, string> };
    };
    try {
      const phone = '13800138001';
      equal((await ask(`${accountBaseUrl}/api/v1/auth/login/password`, 'POST', { phone, password: 'wrong' })).status, 401);
      const login = await ask(`${accountBaseUrl}/api/v1/auth/login/password`, 'POST', { phone, password: 'Orvo2027' });
      token = login.value['access_token'] ?? '';
      ok(token !== '');
      const { devices } = (await ask(`${serverBaseUrl}/api/v1/mobile/devices`)).value as unknown as { devices: { device_id: string }[] };
      equal(devices.length, 3);
      deepEqual((await ask(`${serverBaseUrl}/api/v1/mobile/devices/pc-study/connect`, 'POST')).status, 503);
      for (const { door, computer = '', method, path, status } of sandbox.world.log.find())
        say(`${door.padEnd(8)}${computer.padEnd(12)}${method.padEnd(7)}${status} ${path}`);
    } finally {
      await sandbox.stop();
    }
  },
};
