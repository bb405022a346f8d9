// How the store changes with the road to the computer. Each is one change, which also stops what used the road before.
import type { Command } from '../../../../../lib/transition';
import type { PersistedRuntimeConfig } from '../../core/runtime-config';
import type { Guard } from '../../core/state-domain';
import type { Core } from '../../runtime/core';
import { RUNTIME_RETRY_EXHAUSTED_NOTICE } from '../model/connection-path-view';
import type { ChannelRoad, LanRoad, TunnelRoad } from '../model/judge-road';

interface Failure {
  /** Null: the user hears nothing of it, unless it was the last try. */
  readonly text: string | null;
  /** From now on the user has to ask. */
  readonly gaveUp: boolean;
  /** What is there goes on working. */
  readonly usable: boolean;
  readonly lostRoad?: boolean;
  /** The phone was not let in. */
  readonly refused?: boolean;
}

export function createRoadChanges({ domains, submit }: Core) {
  const { device, workspace, connection, ui } = domains;

  const place = (config: Pick<PersistedRuntimeConfig, 'deviceId' | 'pcBaseUrl' | 'workspacePath'>, guard: Guard): Command[] => [
    device.configureDevice(config, guard),
    workspace.configureHint(config.workspacePath, guard),
  ];

  return {
    /** Another road is being looked for. Whatever stood in the way of a connection is tried once more. */
    begin: (config: PersistedRuntimeConfig, quiet: boolean, guard: Guard) =>
      submit([...place(config, guard), connection.beginRoute({ quiet }, guard)]),
    adoptTunnel: (deviceId: string, road: TunnelRoad, guard: Guard) =>
      submit([...place({ ...road, deviceId }, guard), connection.publishTunnel(guard)], { givesUp: 'road' }),
    adoptLan: (road: LanRoad, guard: Guard) => submit([connection.publishLan(road, guard)], { givesUp: 'road' }),
    /** `take` puts the channel, and its line if there is one already, in the place of those before. */
    adoptRtc(road: ChannelRoad, keepsLine: boolean, take: () => void, guard: Guard) {
      const { isRelayed, isDirect } = road.transport;
      const rtcRoute = isRelayed ? 'relay' : isDirect ? 'direct' : 'unknown';
      return submit([connection.publishRtc({ ...road, rtcRoute, keepsLine }, guard)], {
        givesUp: keepsLine ? 'channelAdopted' : 'channelWithoutLine',
        within: take,
      });
    },
    rtcLost: (guard: Guard) => submit([connection.sourceLost(guard)], { givesUp: 'channelLost' }),
    exposeToken: (guard: Guard) => submit([connection.exposeToken(guard)]),
    discoveredPcBaseUrl: (pcBaseUrl: string, guard: Guard) => submit([device.discoveredEndpoint(pcBaseUrl, guard)]),

    failed({ text, gaveUp, usable, lostRoad = false, refused = false }: Failure, guard: Guard) {
      const fence = gaveUp ? 'manual_recovery' : refused ? 'auth' : null;
      const told = gaveUp ? RUNTIME_RETRY_EXHAUSTED_NOTICE : text;
      const notice = told === null ? [] : [ui.notice('recovery', told, gaveUp ? 'exhausted' : 'failure', guard)];
      return submit([connection.failed({ usable, retireRtc: lostRoad, fence }, guard), ...notice], {
        givesUp: lostRoad ? 'road' : undefined,
      });
    },
    clearRecoveredError: (guard: Guard) => submit([ui.takeBack('recovery', guard)]),
  };
}
export type RoadChanges = ReturnType<typeof createRoadChanges>;
