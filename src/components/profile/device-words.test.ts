import { expect, it } from 'vitest';
import { getPlatformLabel, statusLabel } from './device-words';

it.each([
  ['macOS', ['Darwin', 'mac_os', 'MAC OS 15']],
  ['Windows', ['win32', 'Microsoft Windows 11']],
  ['Linux', ['linux-x64']],
  ['未知系统', ['', ' ', 'Unknown']],
  ['Ubuntu 26', ['Ubuntu 26']],
])('calls it %s', (label, platforms) => {
  expect(new Set(platforms.map(getPlatformLabel))).toEqual(new Set([label]));
});

it('says how a computer stands, the phone’s own business with it first', () => {
  const offline = { status: 'offline', lastSeenAt: 'some day' } as const;
  const standing = { inStep: false, switching: false, now: 0 };
  expect(statusLabel(offline, standing)).toEqual({ text: '离线 · 最后在线 未知', online: false });
  expect(statusLabel(offline, { ...standing, inStep: true, switching: true })).toEqual({ text: '连接中', online: true });
  expect(statusLabel({ ...offline, status: 'running' }, standing).text).toBe('运行中');
});
