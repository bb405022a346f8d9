// Stands in until the services that bring the app in step are there: opens the line of events and reads nothing else.
import { abortError, codedError } from '../../../../lib/coded-error';
import type { Bootstrap } from '../realtime/bootstrap';
import type { CatchUp } from '../realtime/catch-up';
import { eventStreamQuery } from '../realtime/model/event-stream-query';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

export const createFirstBootstrap = ({ calls }: Pick<Core, 'calls'>): Pick<Bootstrap, 'prove'> => ({
  async prove(road, budget) {
    if (road.kind !== 'tunnel') throw codedError('unreachable');
    const { serverBaseUrl, deviceId } = road.config;
    const url = `${serverBaseUrl}/api/v1/mobile/devices/${encodeURIComponent(deviceId)}/agent/health`;
    const { status } = await calls.cloud.cloudTransportFetch(url, road.token, {}, budget.remaining(), budget);
    if (status !== 200) throw codedError(`candidate_bootstrap_http_${status}`);
    return null;
  },
});

export function createFirstLine(core: Core, ask: Ask<never, 'recovery'>): CatchUp {
  const { clock, read, submit, domains, resources, deps } = core;
  let line = new AbortController();
  resources.provide('stream', () => {
    const ended = line;
    line = new AbortController();
    return () => {
      ended.abort(abortError('request_aborted'));
    };
  });

  const follow = async (own: AbortController) => {
    const { serverBaseUrl, deviceId } = read().runtimeConfig;
    const startedAt = clock.monotonic();
    const end = { message: 'SSE connection failed', livedMs: 0 };
    try {
      const reply = await deps.platform.http.request({
        url: `${serverBaseUrl}/api/v1/mobile/devices/${encodeURIComponent(deviceId)}/agent/events?${eventStreamQuery()}`,
        method: 'GET',
        headers: { Authorization: `Bearer ${read().accountAccessToken ?? ''}` },
        signal: own.signal,
      });
      if (reply.status !== 200) ask.later.recovery.lineEnded({ ...end, status: reply.status });
      else
        for await (const _ of reply.pieces())
          if (read().realtimeHealth !== 'live')
            await submit([domains.connection.health('live', {}, () => own === line), domains.mobileSync.publishStatus('ready')]);
    } catch {
      if (own === line) ask.later.recovery.lineEnded({ ...end, livedMs: clock.monotonic() - startedAt });
    }
  };
  return {
    start() {
      void follow(line);
      return Promise.resolve();
    },
    mend: () => Promise.resolve(),
  };
}
