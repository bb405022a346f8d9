// One attempt to reach the computer: the road in use is kept if it still leads there, else the first that proves itself is taken.
// Better ones take over later, for as long as no other attempt is made.
import { requireCommitted } from '../../../../../lib/transition';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import { directScopeKey } from '../../core/owner-keys';
import { RecoveryReason } from '../../core/recovery-reason';
import { identityOf } from '../../core/snapshot-owner';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { isHealthy } from '../model/how-connected';
import { judgeRoad, rankOf, type Road } from '../model/judge-road';
import { createAdoptRoad } from './adopt-road';
import type { Attempt } from './attempt';
import { createRoadChanges } from './change-road';
import { createChannelInUse } from './channel-in-use';
import { createChannelRoad } from './channel-road';
import { createKeepRoad } from './keep-road';
import { createLanRoad } from './lan-road';
import { race, type Runners } from './race';
import { createRecognise } from './recognise';
import { createRoadRecords } from './record-road';
import { createTunnelRoad } from './tunnel-road';

/** "kept": the same road as before; "taken": another one, or the same anew. */
export type Outcome = 'kept' | 'taken' | 'none';

interface Roads {
  /** Settles with the first road. */
  find(attempt: Attempt): Promise<Outcome>;
  /** Settles when no other road can come any more of those that were looked for last. */
  allTried(): Promise<void>;
}

const SUPERSEDED = 'recovery_superseded';

export function createRoads(
  core: Core,
  ask: Ask<'phone' | 'link' | 'bootstrap' | 'stream' | 'sync', 'catchUp' | 'recovery' | 'readiness' | 'transportDiagnostics'>,
): Roads {
  const { clock, read, calls, log, deps } = core;
  const changes = createRoadChanges(core);
  const channel = createChannelInUse(core, ask);
  const adopt = createAdoptRoad(core, ask, changes, channel);
  const record = createRoadRecords(core, ask);
  const runners: Runners = {
    lan: createLanRoad(core, ask, createRecognise(core, ask)),
    channel: createChannelRoad(core, ask, channel),
    tunnel: createTunnelRoad(core, ask),
  };
  const keep = createKeepRoad(core, ask, channel, runners.lan);
  /** Who was connected over which network when the road in use was taken. */
  let established = '';
  let others = Promise.resolve();

  const identity = () => {
    const state = read();
    // A phone may tell its network late: another one has another revision.
    return `${directScopeKey(identityOf(state), { ...state, networkType: '' })}|${state.runtimeConfig.pcBaseUrl}`;
  };

  /** The computer is in reach over the road in use: the line opens on it, and what was missed is read. */
  const startOn = ({ budget }: Attempt, bootstrap: MobileBootstrap | null | undefined) => {
    ask.later.readiness.note('reply');
    deps.diagnostics.telemetry.markLinkSeg('first_rpc');
    ask.later.catchUp.start({ bootstrap, ...(budget.signal.aborted ? {} : { budget }) });
  };

  /** The cloud may know of an address at home that the phone does not. */
  const hearOf = async (pcBaseUrl: string, { config, isCurrent }: Attempt) => {
    if (pcBaseUrl === '' || pcBaseUrl === config.pcBaseUrl) return;
    const { status } = await changes.discoveredPcBaseUrl(pcBaseUrl, isCurrent);
    if (status !== 'committed') return;
    await deps.storage.saveRuntimeConfig(read().runtimeConfig);
    if (read().transportMode !== 'lan-direct') ask.later.recovery.request(RecoveryReason.DiscoveredLan);
  };

  return {
    async find(attempt) {
      const { id, reason, plan, config, isCurrent, take } = attempt;
      const startedAt = clock.monotonic();
      log('conn', `恢复 #${id} 开始 ${reason}`);

      if (reason === RecoveryReason.Foreground && read().connectionState === 'connected' && established === identity()) {
        const kept = await keep(attempt);
        if (kept !== null && established === identity()) {
          if (read().accessToken !== read().accountAccessToken) requireCommitted(await changes.exposeToken(isCurrent), SUPERSEDED);
          startOn(attempt, kept.bootstrap);
          log('conn', `恢复 #${id} 现连接复用 RPC=${Math.round(clock.monotonic() - startedAt)}ms`, true);
          return 'kept';
        }
      }

      const before = read();
      const isNews = Object.entries(config).some(([field, value]) => before.runtimeConfig[field as keyof typeof config] !== value);
      const isStopped = before.connectionFence !== 'none' || before.accessToken !== before.accountAccessToken;
      if (!plan.isQuiet || isNews || isStopped) requireCommitted(await changes.begin(config, plan.isQuiet, isCurrent), SUPERSEDED);
      const token = take(read().accountAccessToken);
      if (token === null) return 'none';

      // What is kept of the computer is read on the way, so that the line need not wait for it.
      if (core.domains.mobileSync.cursor() === null) void ask.sync.saved();
      const search = { ...attempt, token };
      const roads = race(search, runners);
      let hasFound = false;
      /** A slow start of an earlier attempt may come to its end meanwhile. */
      const proven = () => (hasFound || (plan.isQuiet && isHealthy(read())) ? rankOf(read()) : 0);

      /** Undefined: this one is of no use. */
      const judge = async (road: Road): Promise<Outcome | undefined> => {
        const verdict = isCurrent() ? judgeRoad(road, { ...read(), transport: calls.transports.getWebRtcTransport() }, proven()) : 'close';
        if (verdict === 'adopt') {
          const old = channel.transport();
          if (!(await adopt(road, attempt))) return undefined;
          established = identity();
          startOn(attempt, road.kind === 'lan' ? undefined : road.bootstrap);
          record(road, attempt, startedAt, road.kind !== 'channel' || road.transport !== old);
        } else if (road.kind === 'tunnel') await hearOf(road.pcBaseUrl, attempt);
        if (verdict === 'close') {
          if (road.kind === 'channel' && road.transport !== channel.transport()) road.transport.close();
          return undefined;
        }
        hasFound = true;
        return verdict === 'keep' ? 'kept' : 'taken';
      };
      const next = async (): Promise<Outcome> => {
        const { value: road } = await roads.next();
        return road === undefined ? 'none' : ((await judge(road)) ?? next());
      };
      const followOthers = async () => {
        while ((await next()) !== 'none');
      };
      const outcome = await next();
      if (outcome !== 'none') others = followOthers().catch(() => undefined);
      return take(outcome);
    },
    allTried: () => others,
  };
}
