import { expect, it } from 'vitest';
import { mapDevice } from './computer-record';

const now = Date.UTC(2027, 0, 2);

it('reads a computer’s record, and fills what is missing', () => {
  const record = {
    device_id: ' pc-1 ',
    name: '书房',
    status: 'running',
    workspace_path: 'D:\\Projects\\archive\\',
    last_seen_at: '1798761600',
    capabilities: [' sessions ', '', 7],
  };
  expect(mapDevice(record, now, () => 0.5)).toEqual({
    id: 'pc-1',
    name: '书房',
    platform: 'unknown',
    status: 'running',
    currentWorkspaceName: 'archive',
    lastSeenAt: '2027-01-01T00:00:00.000Z',
    capabilities: ['sessions'],
    agentVersion: 'unknown',
    pcBaseUrl: '',
    workspacePath: 'D:\\Projects\\archive\\',
  });
  expect(mapDevice({ device_id: ' ', pc_base_url: ' http://10.0.0.2 ' }, now, () => 0.5).id).toBe('http://10.0.0.2');
  const empty = mapDevice(null, now, () => 0.5);
  expect(empty).toMatchObject({ id: 'pc_i', name: 'Orvo PC', status: 'online', currentWorkspaceName: 'workspace' });
  for (const last_seen_at of [0, -5, 'soon', null, 1e300])
    expect(mapDevice({ last_seen_at }, now, () => 0).lastSeenAt).toBe('2027-01-02T00:00:00.000Z');
});
