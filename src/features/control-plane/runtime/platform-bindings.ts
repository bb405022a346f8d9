// Turns two things that the phone reports, the app's place in front or behind and the network, into work for the connection.
import type { Clock } from '../../../../lib/clock';
import { messageOf } from '../../../../lib/coded-error';
import type { LinkNetwork } from '../../../../shared/link-telemetry/link-record';
import type { AppState } from '../../../platform/app-state/port';
import type { NetworkEvent, NetworkInfo } from '../../../platform/network-info/port';
import { networkRecoveryReason } from '../core/recovery-reason';
import type { RuntimeData } from '../core/state';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { Release } from './lifecycle';
import { linkNetOf } from './model/link-network';
import { NetworkIdentity } from './model/network-identity';
import type { StartupTiming } from './startup-timing';
import { createTransportLifecycle } from './transport-lifecycle';

/** When an event arrived, for those who measure how long it waited. */
export interface QueueStamp {
  readonly wall: number;
  readonly monotonic: number;
}

interface NetworkChange {
  readonly type: string;
  readonly revision: number;
  /** The connection was lost with the network. */
  readonly offline: boolean;
  readonly isCurrent: () => boolean;
}

interface TransportPlatformDeps {
  readonly clock: Clock;
  readonly signal: AbortSignal;
  readonly appState: AppState;
  readonly networkInfo: NetworkInfo;
  readonly log: LogTransportEvent;
  readonly timing: StartupTiming;
  /** For those who measure the link. */
  readonly noteLinkNetwork?: (network: LinkNetwork) => void;
  readonly read: () => RuntimeData;
  /** Names the account, computer and workspace display that a stay in the background belongs to. */
  readonly owner: () => string;
  /** Publishes the network; answers whether the change was committed. */
  readonly commitNetwork: (change: NetworkChange) => Promise<boolean>;
  readonly connection: ConnectionWatch;
  readonly refreshDevices: () => void;
}

/** What the connection makes of the phone's news. */
export interface ConnectionWatch {
  hasHealthyPath(): boolean;
  /** The app has been away for too long. */
  suspend(): void;
  /** The app is back after a time in which the connection may have ended, or before saved data was on screen. */
  reconcileForeground(): void;
  reevaluateLan(reason: string, queued: QueueStamp): void;
  noteActive?(): void;
  noteAway?(): void;
}

/** Two start hooks: each answers the end of its listening. */
export interface TransportPlatformBindings {
  watchAppState(): Release;
  watchNetwork(): Release;
}

export function createTransportPlatformBindings(deps: TransportPlatformDeps): TransportPlatformBindings {
  const { clock, signal, log, read, connection } = deps;
  const isReady = () => {
    const { hydrated, accountAccessToken } = read();
    return hydrated && accountAccessToken !== null;
  };
  const lacksComputer = () => {
    const { accountUser, selectedDeviceId } = read();
    return accountUser !== null && selectedDeviceId === null;
  };

  const watchAppState = () => {
    const transports = createTransportLifecycle({
      clock,
      owner: deps.owner,
      isCurrent: () => !signal.aborted,
      noteActive() {
        connection.noteActive?.();
      },
      noteAway() {
        connection.noteAway?.();
        log('conn', '进入后台，15s 宽限');
      },
      expire() {
        connection.suspend();
        log('conn', '后台宽限到期，收尾');
      },
    });
    const end = deps.appState.subscribe((state) => {
      const transition = transports.transition(state);
      if (transition.state !== 'active') return;
      deps.networkInfo.refresh();
      if (!read().hydrated) connection.reconcileForeground();
      if (!isReady()) return;
      const { previous } = transition;
      if (previous !== null) {
        log('conn', `回前台 离开${Math.round(previous.awayMs)}ms`);
        if (!previous.needCheck(connection.hasHealthyPath)) return;
      }
      if (lacksComputer()) deps.refreshDevices();
      else if (previous !== null) {
        deps.timing.foregroundAt = clock.wall();
        deps.timing.foregroundAwayMs = previous.awayMs;
        connection.reconcileForeground();
      }
    });
    return () => {
      transports.dispose();
      end();
    };
  };

  const watchNetwork = () => {
    const identity = new NetworkIdentity();
    let latest = 0;
    let key = '';
    /** The network that was left and that no committed change has dealt with yet. */
    let left: string | undefined;

    const follow = async (event: NetworkEvent) => {
      const queued = { wall: clock.wall(), monotonic: clock.monotonic() };
      const number = ++latest;
      const isCurrent = () => number === latest && !signal.aborted;
      const update = identity.update(event);
      const type = event.connected ? event.type || 'unknown' : 'none';
      deps.noteLinkNetwork?.(linkNetOf(event));
      if (update.changed) left ??= key;
      key = update.key;
      try {
        const offline = left !== undefined && !event.connected && isReady();
        const news = update.changed || read().networkType !== type;
        const committed = !news || (await deps.commitNetwork({ type, revision: identity.revision, offline, isCurrent }));
        if (!committed || !isCurrent() || left === undefined) return;
        const reason = networkRecoveryReason(left, key);
        left = undefined;
        if (!isReady()) return;
        if (!event.connected) {
          log('netinfo', '网络断开');
          return;
        }
        log('netinfo', `切网 → ${type}${event.ssid === undefined ? '' : `(${event.ssid})`}`);
        connection.reevaluateLan(reason, queued);
      } catch (error) {
        if (isCurrent()) log('netinfo', `网络切换未完成：${messageOf(error)}`, false);
      }
    };
    return deps.networkInfo.subscribe((event) => {
      if (!signal.aborted) void follow(event);
    });
  };

  return { watchAppState, watchNetwork };
}
