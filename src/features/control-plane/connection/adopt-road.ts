// Makes a road that has proven itself the one in use.
import { requireCommitted } from '../../../../lib/transition';
import { RecoveryReason } from '../core/recovery-reason';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { Attempt } from './attempt';
import { createChannelChanges } from './change-channel';
import type { RoadChanges } from './change-road';
import type { ChannelInUse } from './channel-in-use';
import type { ChannelRoad, Road } from './model/judge-road';

const SUPERSEDED = 'recovery_superseded';

export function createAdoptRoad(core: Core, ask: Ask<'phone' | 'link', 'catchUp' | 'recovery'>, changes: RoadChanges, inUse: ChannelInUse) {
  const { canRecover, deps, read } = core;
  const { leaveRelay, confirm } = createChannelChanges(core, ask, inUse);

  /** The channel has ended by itself: the line opens through the cloud in the same breath, and a better road is looked for. */
  const channelLost = async ({ transport }: ChannelRoad) => {
    const { status } = await changes.channelLost(() => inUse.transport() === transport);
    if (status !== 'committed' || !canRecover()) return;
    ask.later.catchUp.start();
    ask.later.recovery.request(RecoveryReason.DataChannelLost);
  };

  const adoptChannel = (road: ChannelRoad, { config, isCurrent }: Attempt) => {
    const take = () => {
      inUse.adopt(road.transport, () => void channelLost(road));
    };
    return changes.channel(config, road, take, isCurrent);
  };

  /** Answers whether it is in use now. */
  return async (road: Road, attempt: Attempt): Promise<boolean> => {
    const { config, signal, isCurrent } = attempt;
    if (road.kind === 'tunnel') requireCommitted(await changes.tunnel(config.deviceId, road, isCurrent), SUPERSEDED);
    else if (road.kind === 'channel') {
      requireCommitted(await adoptChannel(road, attempt), SUPERSEDED);
      void confirm(road.transport, signal);
    } else {
      if (!(await leaveRelay(road, signal))) return false;
      requireCommitted(await changes.lan(config, road, isCurrent), SUPERSEDED);
    }
    // The next start looks for the computer where it was found.
    if (road.kind !== 'tunnel') deps.storage.saveRuntimeConfig(read().runtimeConfig).catch(() => undefined);
    return true;
  };
}
