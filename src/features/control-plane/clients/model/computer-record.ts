// The cloud server's record of a computer, as the app keeps it.
import { fieldsOf, listOf, trimmedOf } from '../../../../../lib/json';
import type { Random } from '../../../../../lib/random';
import type { Computer } from '../../account/model/computer';

/** The record counts seconds; what is no time of the past reads as now. */
function seenAt(value: unknown, now: number): string {
  const seconds = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  const at = new Date(typeof seconds === 'number' && seconds > 0 ? seconds * 1000 : now);
  return (Number.isNaN(at.getTime()) ? new Date(now) : at).toISOString();
}

export function mapDevice(record: unknown, now: number, random: Random): Computer {
  const { device_id, name, platform, status, last_seen_at, capabilities, agent_version, pc_base_url, workspace_path } = fieldsOf(record);
  const pcBaseUrl = trimmedOf(pc_base_url);
  const workspacePath = trimmedOf(workspace_path);
  return {
    id: trimmedOf(device_id) || pcBaseUrl || `pc_${random().toString(36).slice(2, 10)}`,
    name: trimmedOf(name) || 'Orvo PC',
    platform: trimmedOf(platform) || 'unknown',
    status: status === 'offline' || status === 'running' ? status : 'online',
    currentWorkspaceName:
      workspacePath
        .split(/[/\\]/)
        .filter((segment) => segment !== '')
        .at(-1) ?? 'workspace',
    lastSeenAt: seenAt(last_seen_at, now),
    capabilities: listOf(capabilities)
      .map(trimmedOf)
      .filter((capability) => capability !== ''),
    agentVersion: trimmedOf(agent_version) || 'unknown',
    pcBaseUrl,
    workspacePath,
  };
}
