// Some computers number their routes and send each event on one of them only. Here they are told which one the phone uses.
import { DEFAULT_REQUEST_TIMEOUT_MS } from '../../../../../lib/request-budget';
import type { WebRtcTransport } from '../../peers/web-rtc-transport';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { isHealthy } from '../model/how-connected';
import type { LanRoad } from '../model/judge-road';
import { untilState } from '../until-state';
import type { ChannelInUse } from './channel-in-use';

/** Two tries, each of 1.5 s. */
const HAND_OVER_LIMIT_MS = 3000;

export function createChannelChanges(core: Core, ask: Ask<'phone' | 'link'>, inUse: ChannelInUse) {
  const { calls, domains } = core;

  /** Runs while the old channel may end without anybody looking for another; what it has missed is told afterwards. */
  const undisturbed = async (change: () => Promise<boolean>): Promise<boolean> => {
    const old = inUse.transport();
    if (old === null) return change();
    const { onLost } = old;
    old.onLost = null;
    let isChanged = false;
    try {
      isChanged = await change();
    } finally {
      if (inUse.transport() === old) {
        old.onLost = onLost;
        if (!isChanged && !old.isOpen) onLost?.();
      }
    }
    return isChanged && inUse.transport() === old;
  };

  return {
    /** From a relay to the local network. Without the computer's word for it the relay stays in use. */
    async leaveRelay({ lanBaseUrl, lanTicket }: LanRoad, signal: AbortSignal): Promise<boolean> {
      const relay = inUse.transport();
      const generation = relay?.commitGeneration;
      if (relay?.isRelayed !== true || generation === undefined) return true;
      const cursor = domains.mobileSync.cursor();
      if (!cursor?.boot) return false;
      const from = { boot: cursor.boot, lastSeq: cursor.seq };
      const phoneId = await ask.phone.ensureDeviceSessionId();
      const budget = ask.link.budget(HAND_OVER_LIMIT_MS, [signal]);
      try {
        return await undisturbed(() => calls.commitHandover({ lanBaseUrl, lanTicket, phoneId, generation, from }, budget));
      } finally {
        budget.dispose();
      }
    },

    /** Before a new channel takes over from a road that works. When the computer refuses, that one stays in use. */
    async announce(channel: WebRtcTransport, signal: AbortSignal): Promise<boolean> {
      const budget = ask.link.budget(HAND_OVER_LIMIT_MS, [signal]);
      try {
        return await undisturbed(async () => {
          await channel.commitRoute(budget.signal);
          return true;
        });
      } catch {
        return false;
      } finally {
        budget.dispose();
      }
    },

    /** Once the app is in step over a new channel, however long that takes. A computer that refuses has lost it. */
    async confirm(channel: WebRtcTransport): Promise<void> {
      if (channel.commitGeneration === undefined) return;
      const isOver = () => inUse.transport() !== channel;
      const owner = ask.link.signal();
      await untilState(core, (state) => isHealthy(state) || isOver(), owner);
      if (owner.aborted || isOver()) return;
      const budget = ask.link.budget(DEFAULT_REQUEST_TIMEOUT_MS);
      try {
        await channel.commitRoute(budget.signal);
      } catch {
        if (!isOver()) channel.onLost?.();
      } finally {
        budget.dispose();
      }
    },
  };
}
