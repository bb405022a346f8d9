/*
 * Plays a phone with plain `fetch` calls against a sandbox that listens on real ports. After the
 * login, one token held in the closure goes with every request. The tour then lists computers and
 * sessions, opens the event stream of a session, sends a prompt and reads until the turn is over.
 * At the end it prints the sandbox's request log and checks that the prompt is in it once.
 */
import { equal, ok } from 'node:assert/strict';
import { startSandbox } from '../../sandbox/main';
import type { Scenario } from './scenario';

/** A phone's first minutes, spoken by hand over real ports. */
export const scenario: Scenario = {
  about: 'signs in at the sandbox over real HTTP, lists computers and sessions, follows a turn live, prints the request log',
  async run({ say }) {
    const sandbox = await startSandbox({ seed: 1, speed: 20 });
    const { accountBaseUrl, serverBaseUrl } = sandbox.world.settings;
    const engine = `${serverBaseUrl}/api/v1/mobile/devices/pc-studio/agent`;
    let token = '';
    // `token` is read at each call, so the header appears by itself after the login. The raw
    // response is returned for callers that check a status.
    const open = (url: string, method = 'GET', body?: unknown) =>
      fetch(url, {
        method,
        headers: { 'content-type': 'application/json', ...(token === '' ? {} : { authorization: `Bearer ${token}` }) },
        ...(body === undefined ? {} : { body: JSON.stringify(body) }),
      });
    // The type is a mere claim: neither the status nor the shape of the answer is checked here.
    const ask = async <T>(url: string, method?: string, body?: unknown): Promise<T> => (await (await open(url, method, body)).json()) as T;
    try {
      const phone = '13800138001';
      equal((await open(`${accountBaseUrl}/api/v1/auth/login/password`, 'POST', { phone, password: 'wrong' })).status, 401);
      const login = { phone, password: 'Orvo2027' };
      // The parentheses are needed, since a line that begins with a brace would be read as a
      // block. The value goes into the outer `token`.
      ({ access_token: token } = await ask<{ access_token: string }>(`${accountBaseUrl}/api/v1/auth/login/password`, 'POST', login));

      const { devices } = await ask<{ devices: { name: string; status: string }[] }>(`${serverBaseUrl}/api/v1/mobile/devices`);
      for (const { name, status } of devices) say(`${status.padEnd(9)}${name}`);
      ok(!(await open(`${serverBaseUrl}/api/v1/mobile/devices/pc-study/connect`, 'POST')).ok);

      const { sessions } = await ask<{ sessions: { id: string; title: string }[] }>(`${engine}/sessions?workspace=all&limit=8`);
      say('');
      for (const { title } of sessions) say(title);

      const resting = encodeURIComponent(sessions.find(({ title }) => title === '按海拔给茶园上色')?.id ?? '');
      // Opened before the prompt is sent, so that the first events of the turn are not missed.
      const events = await open(`${engine}/events?profile=mobile-sync-v1&activeSessionId=${resting}`);
      // The decoder stream joins characters whose bytes are split between two chunks.
      const text = events.body?.pipeThrough(new TextDecoderStream()).getReader();
      await open(`${engine}/sessions/${resting}/prompt`, 'POST', { text: '修好它', clientRequestId: 'cr_tour' });
      let heard = '';
      // The search covers all that was heard so far, because the mark may be split between two
      // reads.
      while (!heard.includes('"busy":false')) heard += (await text?.read())?.value ?? '';
      await text?.cancel();
      const types = heard.match(/"type":"[a-z.]+"/g) ?? [];
      say(`\none turn, live: ${types.length} events of ${new Set(types).size} kinds\n`);
      ok(types.length > 20);

      for (const { door, computer = '', method, path, status } of sandbox.world.log.find())
        say(`${door.padEnd(8)}${computer.padEnd(10)}${method.padEnd(5)}${String(status).padEnd(4)} ${path}`);
      // The request id stands in the prompt's body, so one hit means that the prompt passed the
      // tunnel once.
      equal(sandbox.world.log.find({ door: 'tunnel', body: 'cr_tour' }).length, 1);
    } finally {
      // Also after a failed check, or the open ports would keep the process alive.
      await sandbox.stop();
    }
  },
};
