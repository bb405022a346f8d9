// Makes a road that has proven itself the one in use.
import { messageOf } from '../../../../../lib/coded-error';
import { DEFAULT_REQUEST_TIMEOUT_MS } from '../../../../../lib/request-budget';
import { requireCommitted } from '../../../../../lib/transition';
import { RecoveryReason } from '../../core/recovery-reason';
import type { PreparedStandbyStream } from '../../realtime/stream';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { isHealthy } from '../model/how-connected';
import type { ChannelRoad, Road } from '../model/judge-road';
import type { Attempt } from './attempt';
import { createChannelChanges } from './change-channel';
import type { RoadChanges } from './change-road';
import type { ChannelInUse } from './channel-in-use';

const SUPERSEDED = 'recovery_superseded';

export function createAdoptRoad(
  core: Core,
  ask: Ask<'phone' | 'link' | 'stream', 'catchUp' | 'recovery'>,
  changes: RoadChanges,
  inUse: ChannelInUse,
) {
  const { canRecover, deps, log, read } = core;
  const { leaveRelay, announce, confirm } = createChannelChanges(core, ask, inUse);

  /** The channel has ended by itself: the line opens through the cloud in the same breath, and a better road is looked for. */
  const channelLost = async ({ transport }: ChannelRoad) => {
    const { status } = await changes.rtcLost(() => inUse.transport() === transport);
    if (status !== 'committed' || !canRecover()) return;
    ask.later.catchUp.start();
    ask.later.recovery.request(RecoveryReason.DataChannelLost);
  };

  /** The events go on without a break: their next line is there before the present one ends. */
  const prepareLine = async ({ transport, bootstrap }: ChannelRoad, signal: AbortSignal): Promise<PreparedStandbyStream | null> => {
    const budget = ask.link.budget(DEFAULT_REQUEST_TIMEOUT_MS, [signal]);
    try {
      return await ask.stream.prepareRtc(transport, bootstrap, budget);
    } catch (error) {
      log('dc', `实时流未能提前接续：${messageOf(error)}`, false);
      return null;
    } finally {
      budget.dispose();
    }
  };

  const adoptChannel = async (road: ChannelRoad, { isCurrent, signal }: Attempt): Promise<boolean> => {
    const { transport } = road;
    const isUpgrade = isHealthy(read());
    const line = isUpgrade ? await prepareLine(road, signal) : null;
    // What works is not left before the computer agrees.
    const isAnnounced = isUpgrade && transport.commitGeneration !== undefined;
    if (!transport.isOpen || !isCurrent() || (isAnnounced && !(await announce(transport, signal)))) {
      line?.close();
      transport.close();
      return false;
    }
    const take = () => {
      inUse.adopt(transport, () => void channelLost(road));
      line?.takeOver();
    };
    const isNew = inUse.transport() !== transport;
    // What the computer has agreed to is done, even when the attempt's time is over by then.
    const result = await changes.adoptRtc(road, line !== null, take, isAnnounced ? () => !signal.aborted : isCurrent);
    if (result.status !== 'committed') {
      line?.close();
      if (isNew) transport.close();
    }
    requireCommitted(result, SUPERSEDED);
    if (isNew && !isAnnounced) void confirm(transport);
    return true;
  };

  /** Answers whether it is in use now. */
  return async (road: Road, attempt: Attempt): Promise<boolean> => {
    const { config, signal, isCurrent } = attempt;
    if (road.kind === 'tunnel') requireCommitted(await changes.adoptTunnel(config.deviceId, road, isCurrent), SUPERSEDED);
    else if (road.kind === 'channel') {
      if (!(await adoptChannel(road, attempt))) return false;
    } else {
      if (!(await leaveRelay(road, signal))) return false;
      requireCommitted(await changes.adoptLan(road, isCurrent), SUPERSEDED);
    }
    // The next start looks for the computer where it was found.
    if (road.kind !== 'tunnel') deps.storage.saveRuntimeConfig(read().runtimeConfig).catch(() => undefined);
    return true;
  };
}
