import { telemetryQueueOwner, trafficRequestOwner } from '../../core/owner-keys';
import type { RuntimeData } from '../../core/state';
import type { RuntimeContext } from '../context';
import type { RuntimeServices } from './wire-services';

/** Tells those who measure the link for whom the phone works. */
export function wireTelemetry(context: RuntimeContext, services: RuntimeServices): void {
  const { deps, read, subscribe, resources, authentication, recoveryAllowed } = context;
  const { telemetry, traffic } = deps.diagnostics;

  const tagRequests = (computer: string | null) => {
    traffic.setTrafficRequestOwner(trafficRequestOwner(computer) ?? undefined);
  };
  resources.provide('owner-protection', ({ nextPc }) => {
    tagRequests(nextPc);
    return undefined;
  });
  context.onStart('capabilities', () => {
    tagRequests(context.cacheOwner());
    return () => {
      tagRequests(null);
    };
  });

  const ownerOf = ({ accountUser, runtimeConfig }: RuntimeData) =>
    accountUser === null ? '' : telemetryQueueOwner({ ...runtimeConfig, accountId: accountUser.id });
  context.onStart('link-telemetry', () =>
    telemetry.startLinkTelemetry({
      credentials() {
        const { runtimeConfig, accountAccessToken: token } = read();
        const { accountBaseUrl: baseUrl } = runtimeConfig;
        return recoveryAllowed() && baseUrl && token ? { baseUrl, token } : null;
      },
      deviceId: services.account.phone.ensureDeviceSessionId,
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
