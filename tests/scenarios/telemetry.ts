import { deepEqual, equal } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { utf8ByteLength } from '../../lib/utf8';
import { createWorld } from '../../sandbox/world';
import { parseLinkBatch } from '../../shared/link-telemetry/link-batch';
import { buildActions } from '../../src/features/control-plane/runtime/actions';
import type { Core } from '../../src/features/control-plane/runtime/core';
import { createDefaultRuntimeHost } from '../../src/features/control-plane/runtime/host';
import { createMemoryAppState } from '../../src/platform/app-state/memory';
import type { Http } from '../../src/platform/http/port';
import { createMemoryRuntime } from '../memory-runtime';
import type { Scenario } from './scenario';

const COMPUTER = '/api/v1/mobile/devices/pc-studio/agent';

/** A phone whose user is signed in and has chosen a computer, with all its lines 40 ms long. */
async function moveIn() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  world.faults.add({ delayMs: 40 });
  const appState = createMemoryAppState();
  let received = 0;
  const http: Http = {
    async request(request) {
      const reply = await world.http.request(request);
      if (!request.url.includes(COMPUTER)) return reply;
      async function* pieces() {
        for await (const piece of reply.pieces()) {
          // Without the mark that some services begin with.
          received += utf8ByteLength(new TextDecoder().decode(piece));
          yield piece;
        }
      }
      return { ...reply, pieces };
    },
  };
  const { deps } = createMemoryRuntime(undefined, {}, { clock, http, settings: world.settings, appState });
  let core: Core | undefined;
  const host = createDefaultRuntimeHost(deps, {}, (given) => {
    core = given;
    return buildActions(given);
  });
  host.start();
  const { hydrate, loginToAccount, connectToDevice } = host.store.getState();
  for (const step of [() => hydrate(), () => loginToAccount('13800138001', 'Orvo2027'), () => connectToDevice('pc-studio')]) {
    void step();
    await clock.advance(1000);
  }
  equal(host.store.getState().selectedDeviceId, 'pc-studio');

  return {
    clock,
    world,
    host,
    diagnostics: deps.diagnostics,
    bytesReceived: () => received,
    /** Asks the computer for something, and answers how long that took. */
    async ask(path: string): Promise<number> {
      const token = host.store.getState().accountAccessToken ?? '';
      const start = clock.monotonic();
      let took = -1;
      void core?.calls.engine.request(world.settings.serverBaseUrl, COMPUTER + path, { token }).then(() => {
        took = clock.monotonic() - start;
      });
      await clock.advance(1000);
      return took;
    },
    async leaveAndReturn() {
      appState.set('background');
      await clock.advance(1000);
      appState.set('active');
      await clock.advance(6000);
    },
  };
}

export const scenario: Scenario = {
  about: 'what the links do is counted and reported, and a silent link service holds nothing up',
  async run({ say }) {
    const { clock, world, host, diagnostics, bytesReceived, ask, leaveAndReturn } = await moveIn();
    const { telemetry, traffic } = diagnostics;
    const uploads = () => world.log.find({ method: 'POST', path: '/link/v1/telemetry' });

    const before = bytesReceived();
    traffic.startTrafficRecording();
    traffic.setSurface('home');
    const usual = await ask('/sessions?limit=50&workspace=all');
    await ask('/models');
    const recording = await traffic.stopTrafficRecording();
    const counted = Object.values(recording?.matrix['home'] ?? {}).reduce((sum, { bytesDown }) => sum + bytesDown, 0);
    equal(counted, bytesReceived() - before);
    say(`two calls: ${counted} bytes counted, as many as the computer sent, each for ${recording?.requests[0]?.ownerHash}`);

    await leaveAndReturn();
    const reported = uploads().flatMap(({ body }) => parseLinkBatch(JSON.parse(body)).records);
    deepEqual([uploads().map(({ status }) => status), reported.map(({ kind }) => kind)], [[200], ['attempt', 'traffic']]);
    say('away and back: the link service has one attempt and one hour of traffic, and takes both');

    world.faults.add({ path: '/link/v1', silent: true });
    telemetry.beginLinkAttempt('连接设备', clock.wall());
    await leaveAndReturn();
    deepEqual([uploads().length, await ask('/sessions?limit=50&workspace=all')], [2, usual]);
    say(`the link service does not answer: a call takes ${usual} ms as before`);

    world.faults.clear();
    await clock.advance(60_000);
    deepEqual(
      uploads().map(({ status }) => status),
      [200, 200, 200],
    );
    world.faults.add({ path: '/link/v1/me/telemetry', answer: { status: 200, body: '<h1>Please sign in</h1>' }, times: 1 });
    const { ok } = await telemetry.deleteOwnLinkTelemetry();
    equal(ok, false, 'a page of somebody on the way deletes nothing');
    const answers = [await telemetry.deleteOwnLinkTelemetry(), await telemetry.deleteOwnLinkTelemetry()];
    deepEqual(answers, [
      { ok: true, deleted: 3, idempotent: false },
      { ok: true, deleted: 0, idempotent: true },
    ]);
    say('it answers again: what waited is sent once more and counted once, and all of it is deleted when the user asks');

    host.dispose();
    await clock.advance(5000);
    equal(clock.pending(), 0);
  },
};
