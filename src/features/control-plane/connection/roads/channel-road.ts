// The road over a data channel: the one in use if it still leads to the computer, else a new one.
//
// Both are tried side by side where the computer can do that. Whichever gets through first ends the other: a new channel when the
// computer has accepted its offer, the old one when the computer has answered over it.
import { codedError, messageOf } from '../../../../../lib/coded-error';
import { DEFAULT_REQUEST_TIMEOUT_MS, type RequestBudget } from '../../../../../lib/request-budget';
import { RecoveryReason } from '../../core/recovery-reason';
import type { WebRtcTransport } from '../../peers/web-rtc-transport';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import type { ChannelRoad } from '../model/judge-road';
import { RTC_ATTEMPT_MAX_MS } from '../model/rtc-waits';
import { nearbyCandidate } from '../nearby-candidate';
import type { ChannelInUse } from './channel-in-use';
import { createCloudAccess } from './cloud-access';
import { firstAvailable } from './first-available';
import type { Rivals, Search } from './race';

/** How long a new channel waits for the old one, and for the network at home. */
const HEAD_START_MS = 120;
/** A ticket, the channel itself and its proof. */
const NEW_CHANNEL_LIMIT_MS = DEFAULT_REQUEST_TIMEOUT_MS + RTC_ATTEMPT_MAX_MS + DEFAULT_REQUEST_TIMEOUT_MS;

const PACE = { heartbeatTickMs: 25_000, heartbeatIdleMs: 20_000 };
const SAVING_PACE = { heartbeatTickMs: 50_000, heartbeatIdleMs: 40_000 };

export function createChannelRoad(core: Core, ask: Ask<'phone' | 'link', 'transportDiagnostics'>, inUse: ChannelInUse) {
  const { clock, calls, deps, read, log } = core;
  const accessOf = createCloudAccess(core, ask);

  return async (search: Search, { lan }: Pick<Rivals, 'lan'>): Promise<ChannelRoad | null> => {
    const { reason, plan, budget, signal, isCurrent } = search;
    const old = inUse.transport();
    const hasPlace = (transport: WebRtcTransport) => reason !== RecoveryReason.PeerUpgrade || transport.isDirect;
    let winner: 'old' | 'new' | undefined;
    /** Ends the search for a new channel. */
    const race = new AbortController();

    const keepOld = async (): Promise<ChannelRoad | null> => {
      if (old?.isOpen !== true || inUse.silent.has(old) || !hasPlace(old)) return null;
      try {
        const bootstrap = await inUse.prove(old, budget);
        // Another road may have taken its place meanwhile: then it only ends what was under way.
        if (winner !== undefined || !isCurrent() || inUse.transport() !== old) return null;
        winner = 'old';
        race.abort();
        old.resumeHeartbeat();
        const { lanTicket, lanTicketExpiresAtMs } = read();
        return { kind: 'channel', transport: old, lanTicket, lanTicketExpiresAtMs, bootstrap };
      } catch {
        if (budget.signal.aborted && !signal.aborted) inUse.silent.add(old);
        return null;
      }
    };

    const openNew = async (limit: RequestBudget, isRepeat = false): Promise<ChannelRoad | null> => {
      const answer = { isRefusal: false };
      const knowsRoutes = old?.commitGeneration !== undefined;
      if (!knowsRoutes && plan.triesLan && (await nearbyCandidate(clock, lan, HEAD_START_MS, limit.signal)) !== null) return null;
      limit.remaining();
      ask.later.transportDiagnostics.bump('rtcTry');
      const access = await accessOf(search);
      const ticket = await deps.lanTickets.fetchLanTicket(access, limit.signal, limit);
      if (ticket === null) return null;
      const transport = await calls.establishWebRtcTransport(access, {
        ticket: ticket.ticket,
        signal: limit.signal,
        pace: read().powerSaveLevel === 'saver' ? SAVING_PACE : PACE,
        acceptAnswer() {
          if (winner !== undefined || !isCurrent()) return false;
          winner = 'new';
          return true;
        },
        refused() {
          deps.lanTickets.refused(ticket.ticket);
          answer.isRefusal = true;
        },
        mark(mark) {
          if (isCurrent()) deps.timing[mark] = clock.wall();
        },
      });
      // A ticket of the last time may be one that the computer has forgotten since. The next is new.
      if (transport === null) return answer.isRefusal && !isRepeat ? openNew(limit, true) : null;
      const close = () => {
        if (inUse.transport() !== transport) transport.close();
      };
      // Nobody may ask for it any more when a better road or another attempt has taken over.
      for (const end of [signal, race.signal]) end.addEventListener('abort', close);
      let proof: RequestBudget | undefined;
      try {
        proof = limit.child([], DEFAULT_REQUEST_TIMEOUT_MS);
        deps.timing.rtcHealthStartedAt = clock.wall();
        const bootstrap = await inUse.prove(transport, proof);
        deps.timing.rtcHealthAt = clock.wall();
        deps.timing.rtcHealthStatus = 200;
        if (transport.selectedPair === null) await transport.identifyRoute(proof);
        if (!hasPlace(transport)) throw codedError('rtc_not_direct');
        return { kind: 'channel', transport, lanTicket: ticket.ticket, lanTicketExpiresAtMs: ticket.expiresAtMs, bootstrap };
      } catch (error) {
        close();
        throw error;
      } finally {
        proof?.dispose();
      }
    };

    const lookForNew = async (): Promise<ChannelRoad | null> => {
      void lan.then((road) => {
        if (road !== null) race.abort();
      });
      const limit = ask.link.budget(NEW_CHANNEL_LIMIT_MS, [race.signal, signal]);
      try {
        return await openNew(limit);
      } catch (error) {
        deps.timing.rtcHealthFailedAt = clock.wall();
        if (isCurrent()) log('dc', `直连候选确认失败：${messageOf(error)}`, false);
        return null;
      } finally {
        limit.dispose();
      }
    };

    const kept = keepOld();
    const inParallel = old?.isOpen === true && old.supportsParallelRecovery;
    const first = await (inParallel ? nearbyCandidate(clock, kept, HEAD_START_MS, signal) : kept);
    if (first !== null || !isCurrent()) return first;
    return firstAvailable([kept, lookForNew()]);
  };
}
