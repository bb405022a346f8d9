// The local network as a road to the computer: its ticket is renewed when the computer refuses it, and the tunnel takes over when
// that does not help.
import { createSingleFlight } from '../../../../lib/single-flight';
import type { LanRenewal } from '../clients/engine-transports';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

interface Lan {
  /** The tunnel takes over at once; answers whether there is another road now. `why` stands in the connection's history. */
  dropToTunnel(why: string): Promise<boolean>;
}

const RENEWAL_LIMIT_MS = 5000;

export function createLan(core: Core, ask: Ask<'link', 'catchUp' | 'transportDiagnostics'>): Lan {
  const { calls, clock, deps, domains, read, subscribe, submit, reading, log, resources, onStart } = core;
  const { lanTickets: tickets } = deps;
  /** One for all calls that were refused with the same ticket. */
  const renewals = createSingleFlight<string>({ abortWhenLeft: true });

  // The end of a generation changes nothing for the computer: the next one uses the ticket again.
  resources.provide('ticket', ({ cause }) => (cause === 'end' ? undefined : tickets.detachLanTicket()));

  subscribe(({ lanTicket, lanTicketExpiresAtMs }, before) => {
    if (lanTicket !== null && lanTicket !== before.lanTicket) calls.admissions.lasts(lanTicket, lanTicketExpiresAtMs - clock.wall());
  });

  const lan: Lan = {
    async dropToTunnel(why) {
      const { transportMode, runtimeConfig, accountAccessToken } = read();
      if (transportMode !== 'lan-direct') return true;
      const { isCurrent } = reading();
      const isSame = () => isCurrent() && read().runtimeConfig === runtimeConfig;
      const { status } = await submit([domains.connection.dropLan(isSame)], { givesUp: 'road' });
      const now = read();
      if (status !== 'committed' || !isCurrent() || now.transportMode !== 'tunnel' || now.accountAccessToken !== accountAccessToken)
        return false;
      ask.later.transportDiagnostics.bump('tunnelOk');
      log('mode', `回落 Orvo 邮局：${why}`);
      ask.later.catchUp.start();
      return true;
    },
  };

  const renew = async (lanBaseUrl: string, used: string, left: AbortSignal): Promise<string | null> => {
    const { isCurrent, signal } = reading();
    const isSame = () => isCurrent() && read().lanTicket === used && read().runtimeConfig.lanBaseUrl === lanBaseUrl;
    const budget = ask.link.budget(RENEWAL_LIMIT_MS, [left, signal]);
    try {
      const renewed = await tickets.renew(calls.cloud.boundedFetch, lanBaseUrl, used, budget.signal, budget);
      budget.remaining();
      if (renewed === null) {
        if (isSame()) await lan.dropToTunnel('lan 票续期失败');
        return null;
      }
      const { status } = await submit([domains.connection.renewLan(renewed.ticket, renewed.expiresAtMs, isSame)]);
      return status === 'committed' ? renewed.ticket : null;
    } finally {
      budget.dispose();
    }
  };

  onStart('lan-transport', () =>
    calls.transports.registerLanTransportHandler({
      currentLanBaseUrl: () => read().runtimeConfig.lanBaseUrl ?? '',
      isCurrentLanActive(baseUrl) {
        const { transportMode, connectionState, realtimeHealth, lanTicket, runtimeConfig } = read();
        const isLive = transportMode === 'lan-direct' && connectionState === 'connected' && realtimeHealth === 'live';
        return isLive && lanTicket !== null && runtimeConfig.lanBaseUrl === baseUrl;
      },
      async renew({ baseUrl, token, readEpoch, signal }: LanRenewal) {
        const { lanTicket, runtimeConfig } = read();
        const isOurs = baseUrl !== '' && baseUrl === runtimeConfig.lanBaseUrl && token === lanTicket;
        if (!isOurs || readEpoch !== calls.readEpochs.currentReadEpoch().id) return null;
        return renewals.join(`${readEpoch} ${baseUrl} ${token}`, (left) => renew(baseUrl, token, left), signal);
      },
    }),
  );
  return lan;
}
