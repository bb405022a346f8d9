// How an attempt to connect goes about it. The reason decides; whoever asks for a connection says nothing else.
import { RecoveryReason } from '../../core/recovery-reason';
import type { RuntimeData } from '../../core/state';
import { isHealthy } from './how-connected';

/**
 * asked: by the user, who sees that it is tried.
 * needed: something has broken.
 * probe: the app looks by itself, for a connection or for a better one.
 * direct: only a road that avoids the tunnel is of use.
 */
type Manner = 'asked' | 'needed' | 'probe' | 'direct';

const reason = RecoveryReason;
const manners: ReadonlyMap<string, Manner> = new Map([
  [reason.ConnectDevice, 'asked'],
  [reason.Foreground, 'asked'],
  [reason.PreferenceChanged, 'asked'],
  [reason.RecoveryRetry, 'probe'],
  [reason.PeriodicProbe, 'probe'],
  [reason.DiscoveredLan, 'probe'],
  [reason.PeerUpgrade, 'direct'],
  [reason.AppDirectPreparation, 'direct'],
]);
export const mannerOf = (why: string): Manner => manners.get(why) ?? 'needed';

/** Networks, lines and users come up with several reasons at a time. */
export const comesInBursts = (why: string): boolean =>
  why === reason.Foreground || (mannerOf(why) === 'needed' && why !== reason.DataChannelLost);

const LOST_LINE = '实时流错误';
export const lostLineReason = (what: string): string => `${LOST_LINE} ${what}`;
/** An attempt whose own line has ended comes to nothing. */
export const endsAttempt = (why: string): boolean => why.startsWith(LOST_LINE);

/** What the user does counts more than what was about to be tried. */
export const supersedes = (why: string): boolean => why === reason.Foreground || why === reason.ManualRecovery;

export interface AttemptPlan {
  readonly manner: Manner;
  /** Nothing shows that it is tried, and a failure is not told. */
  readonly isQuiet: boolean;
  readonly triesLan: boolean;
  readonly triesChannel: boolean;
  readonly triesTunnel: boolean;
  /** How long the tunnel waits for a direct road: not at all while something is connected, or when one has just come to nothing. */
  readonly directHeadStartMs: number;
}

type Situation = Pick<
  RuntimeData,
  'connectionState' | 'realtimeHealth' | 'realtimeSyncStatus' | 'transportMode' | 'rtcRoute' | 'networkType' | 'remotePreference'
>;

const DIRECT_HEAD_START_MS = 3000;
const mayLeadHome: readonly string[] = [reason.ConnectDevice, reason.Foreground];

export function planAttempt(why: string, now: Situation): AttemptPlan {
  const manner = mannerOf(why);
  const byItself = manner === 'probe' || manner === 'direct';
  const prefersDirect = now.remotePreference === 'webrtc';
  const mayBeNear = ['cellular', 'wifi'].includes(now.networkType);
  const isRelayed = now.transportMode === 'webrtc' && now.rtcRoute === 'relay' && isHealthy(now);
  return {
    manner,
    isQuiet: byItself && now.connectionState !== 'connecting',
    // On a mobile network the computer's address at home leads nowhere, unless the user has a way of their own.
    triesLan: now.networkType !== 'cellular' || mayLeadHome.includes(why),
    triesChannel: prefersDirect,
    // It is no better than the relay that is to be left.
    triesTunnel: why !== reason.PeerUpgrade || !isRelayed,
    directHeadStartMs: prefersDirect && mayBeNear && manner !== 'probe' && now.connectionState !== 'connected' ? DIRECT_HEAD_START_MS : 0,
  };
}
