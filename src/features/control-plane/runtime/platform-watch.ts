// Turns two things that the phone reports, the app's place in front or behind and the network, into work for the connection.
import { momentOf } from '../../../../lib/clock';
import { messageOf } from '../../../../lib/coded-error';
import type { NetworkEvent } from '../../../platform/network-info/port';
import { networkRecoveryReason } from '../core/recovery-reason';
import type { RuntimeData } from '../core/state';
import type { Core } from './core';
import type { Release } from './lifecycle';
import { linkNetOf } from './model/link-network';
import { NetworkIdentity } from './model/network-identity';
import type { Ask } from './services';
import { createTransportLifecycle } from './transport-lifecycle';

type Neighbours = Ask<'recovery', 'recovery' | 'hydration' | 'roster' | 'conversations'>;

const isReady = ({ hydrated, accountAccessToken }: RuntimeData) => hydrated && accountAccessToken !== null;
const lacksComputer = ({ accountUser, selectedDeviceId }: RuntimeData) => accountUser !== null && selectedDeviceId === null;

export function watchPlatform(core: Core, ask: Neighbours): void {
  core.onStart('app-state', () => watchAppState(core, ask));
  core.onStart('network', () => watchNetwork(core, ask));
}

function watchAppState(core: Core, ask: Neighbours): Release {
  const { clock, signal, log, read, authentication } = core;
  const { platform, timing } = core.deps;
  const { appState, networkInfo } = platform;
  const transports = createTransportLifecycle({
    clock,
    // A stay in the background belongs to an account and its computer.
    owner: () => JSON.stringify([authentication.read(), read().accountUser?.id, read().selectedDeviceId]),
    isCurrent: () => !signal.aborted,
    noteAway() {
      log('conn', '进入后台，15s 宽限');
    },
    expire() {
      ask.later.hydration.suspend();
      ask.later.recovery.suspendTransport();
      log('conn', '后台宽限到期，收尾');
    },
  });
  // It may begin behind others: in a tab that nobody looks at yet.
  transports.transition(appState.current());
  const end = appState.subscribe((state) => {
    const transition = transports.transition(state);
    if (transition.state !== 'active') return;
    networkInfo.refresh();
    if (!read().hydrated) ask.later.recovery.reconcileForegroundTransport();
    if (!isReady(read())) return;
    const { previous } = transition;
    if (previous !== null) {
      log('conn', `回前台 离开${Math.round(previous.awayMs)}ms`);
      if (!previous.needCheck(ask.recovery.hasHealthyPath)) {
        // Nobody looked when there was reason to read the open session.
        ask.later.conversations.readIfOwed();
        return;
      }
    }
    if (lacksComputer(read())) {
      if (core.recoveryAllowed()) ask.later.roster.refreshAvailableDevices();
    } else if (previous !== null) {
      timing.foregroundAt = clock.wall();
      timing.foregroundAwayMs = previous.awayMs;
      ask.later.recovery.reconcileForegroundTransport();
    }
  });
  return () => {
    transports.dispose();
    end();
  };
}

function watchNetwork(core: Core, ask: Neighbours): Release {
  const { clock, signal, log, read, submit } = core;
  const { platform, diagnostics } = core.deps;
  const identity = new NetworkIdentity();
  let latest = 0;
  let key = '';
  /** The network that was left and that no committed change has dealt with yet. */
  let left: string | undefined;

  /** Answers whether the change was committed. */
  const publish = async (type: string, revision: number, offline: boolean, isCurrent: () => boolean) => {
    // Without a computer there is no connection that could be lost, and none to wait for.
    const isCutOff = offline && !lacksComputer(read());
    const change = core.domains.connection.networkTransition(type, revision, { offline: isCutOff }, isCurrent);
    return (await submit([change], { givesUp: offline ? 'offline' : 'network' })).status === 'committed';
  };

  const follow = async (event: NetworkEvent) => {
    const queued = momentOf(clock);
    const number = ++latest;
    const isCurrent = () => number === latest && !signal.aborted;
    const update = identity.update(event);
    const type = event.connected ? event.type || 'unknown' : 'none';
    diagnostics.telemetry.noteLinkNetwork(linkNetOf(event));
    if (update.changed) left ??= key;
    key = update.key;
    try {
      const offline = left !== undefined && !event.connected && isReady(read());
      const news = update.changed || read().networkType !== type;
      const committed = !news || (await publish(type, identity.revision, offline, isCurrent));
      if (!committed || !isCurrent() || left === undefined) return;
      // The phone tells its network again when the app is back in front.
      if (event.connected && isReady(read()) && !core.canRecover()) return;
      const reason = networkRecoveryReason(left, key);
      left = undefined;
      if (!isReady(read())) return;
      if (!event.connected) {
        log('netinfo', '网络断开');
        return;
      }
      log('netinfo', `切网 → ${type}${event.ssid === undefined ? '' : `(${event.ssid})`}`);
      if (lacksComputer(read())) ask.later.roster.refreshAvailableDevices();
      else ask.later.recovery.request(reason, { since: queued });
    } catch (error) {
      if (isCurrent()) log('netinfo', `网络切换未完成：${messageOf(error)}`, false);
    }
  };
  return platform.networkInfo.subscribe((event) => {
    if (!signal.aborted) void follow(event);
  });
}
