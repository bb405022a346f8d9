import { telemetryQueueOwner, trafficRequestOwner } from '../core/owner-keys';
import { identityOf } from '../core/snapshot-owner';
import type { RuntimeData } from '../core/state';
import type { Core } from './core';
import type { Ask } from './services';

/** Tells those who measure the link for whom the phone works. */
export function measureLink(core: Core, ask: Ask<'phone'>): void {
  const { deps, read, subscribe, resources, authentication, recoveryAllowed } = core;
  const { telemetry, traffic } = deps.diagnostics;

  const tagRequests = (computer: string | null) => {
    traffic.setTrafficRequestOwner(trafficRequestOwner(computer) ?? undefined);
  };
  resources.provide('protection', ({ nextPc }) => {
    tagRequests(nextPc);
    return undefined;
  });
  core.onStart('owner-tags', () => {
    tagRequests(core.cacheOwner());
    return () => {
      tagRequests(null);
    };
  });

  const ownerOf = (state: RuntimeData) => (state.accountUser === null ? '' : telemetryQueueOwner(identityOf(state)));
  core.onStart('link-telemetry', () =>
    telemetry.startLinkTelemetry({
      credentials() {
        const { runtimeConfig, accountAccessToken: token } = read();
        const { accountBaseUrl: baseUrl } = runtimeConfig;
        return recoveryAllowed() && baseUrl && token ? { baseUrl, token } : null;
      },
      deviceId: ask.phone.ensureDeviceSessionId,
      owner: () => (recoveryAllowed() ? ownerOf(read()) : ''),
      subscribeOwner(changed) {
        let login = authentication.read();
        return subscribe((state, previous) => {
          const isSameLogin = login === authentication.read();
          login = authentication.read();
          if (isSameLogin && state.accountUser === previous.accountUser && state.runtimeConfig === previous.runtimeConfig) return;
          if (!isSameLogin || ownerOf(state) !== ownerOf(previous)) changed();
        });
      },
      path() {
        const { transportMode: mode, rtcRoute } = read();
        return { mode, rtcRoute };
      },
    }),
  );
}
