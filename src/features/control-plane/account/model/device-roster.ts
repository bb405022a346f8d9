// The roster of the user's computers, put together from what two services and an earlier run know of them.
import { fieldsOf, textOr, trimmedOf } from '../../../../../lib/json';
import { markDeviceOffline, sortDevicesForDisplay, type Computer } from './computer';

/** One signed-in device of the account, as the account service lists it: it knows who is there, not who can be reached. */
export function mapAccountDeviceSession(session: unknown, now: number): Computer | null {
  const { device_id, device_name, platform, status, last_seen_at, last_login_at } = fieldsOf(session);
  const id = textOr(device_id, '');
  if (status !== 'active' || id === '') return null;
  const seconds = Number(last_seen_at) > 0 ? Number(last_seen_at) : Number(last_login_at);
  const seen = new Date(seconds > 0 ? seconds * 1000 : now);
  return {
    id,
    name: trimmedOf(device_name) || 'Orvo 设备',
    platform: trimmedOf(platform) || 'unknown',
    status: 'offline',
    currentWorkspaceName: 'workspace',
    lastSeenAt: (Number.isNaN(seen.getTime()) ? new Date(now) : seen).toISOString(),
    capabilities: [],
    agentVersion: 'unknown',
  };
}

/** Only what was discovered just now can be online. */
export function mergeDeviceRoster(known: readonly Computer[], discovered: readonly Computer[]): readonly Computer[] {
  const roster = new Map(known.map((computer) => [computer.id, markDeviceOffline(computer)]));
  for (const computer of discovered) roster.set(computer.id, computer);
  return sortDevicesForDisplay([...roster.values()]);
}

export function buildDeviceRefreshMessage(roster: readonly Computer[]): string {
  const offline = roster.filter(({ status }) => status === 'offline').length;
  const online = roster.length - offline;
  if (roster.length === 0) return '已刷新，当前没有 PC 记录';
  return offline > 0 ? `已刷新，${online} 台在线，${offline} 台离线` : `已刷新，发现 ${online} 台在线 PC`;
}
