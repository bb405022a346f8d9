import type { RuntimeContext } from '../context';
import { createTransportPlatformBindings } from '../platform-bindings';
import type { RuntimeServices } from './wire-services';

/** The app's place in front or behind, and the network that the phone is on. */
export function wirePlatform(context: RuntimeContext, services: RuntimeServices): void {
  const { deps, domains, clock, signal, log, read, submit, resources, authentication } = context;
  const { watchAppState, watchNetwork } = createTransportPlatformBindings({
    ...deps.platform,
    clock,
    signal,
    log,
    timing: deps.timing,
    noteLinkNetwork: deps.diagnostics.telemetry.noteLinkNetwork,
    read,
    owner: () => JSON.stringify([authentication.read(), read().accountUser?.id, read().selectedDeviceId]),
    async commitNetwork({ type, revision, offline, isCurrent }) {
      const wasLan = read().transportMode === 'lan-direct';
      const stopForOffline = () => {
        for (const name of ['recovery', 'read', 'source'] as const) if (offline) resources.capture(name);
      };
      const change = domains.connection.networkTransition(type, revision, offline, wasLan, isCurrent);
      return (await submit([change], stopForOffline)).status === 'committed';
    },
    connection: services.connection.watch,
    refreshDevices() {
      if (context.recoveryAllowed()) void services.account.actions.refreshAvailableDevices();
    },
  });
  context.onStart('app-state', watchAppState);
  context.onStart('network', watchNetwork);
}
