import { expect, it } from 'vitest';
import { createDomainStore, testConfig } from '../../../../../tests/domain-store';
import type { Computer } from './computer';

const computer = (id: string, lastSeenAt: string, platform = 'macOS', status: Computer['status'] = 'online') =>
  ({ id, lastSeenAt, platform, status }) as Computer;
const saved = [
  computer('phone', '2027-01-03', ' Android 14'),
  computer('undated', 'never', 'iOSX'),
  computer('old', '2027-01-01'),
  computer('new', '2027-01-02'),
];

it('shows the computers of an earlier run as offline, until the roster itself is there', async () => {
  const { domains, submit, read } = createDomainStore();
  const { device } = domains;
  await submit(device.restoreOfflineRoster(saved));
  expect(read().availableDevices.map(({ id, status }) => [id, status])).toEqual([
    ['new', 'offline'],
    ['old', 'offline'],
    ['undated', 'offline'],
  ]);
  const roster = [computer('new', '2027-01-02')];
  await submit(device.discovered(roster, 'success', null));
  await submit(device.restoreOfflineRoster(saved));
  expect(read().availableDevices).toBe(roster);
});

it('counts the changes of the account, and nothing else', async () => {
  const { domains, submit } = createDomainStore();
  const { account, device } = domains;
  const counted: number[] = [];
  const login = (id: string) => account.acceptSession({ accessToken: id, refreshToken: id }, { id, name: '', email: '' }, testConfig);
  for (const change of [login('ann'), login('ann'), login('bob'), account.clearSession()]) {
    await submit(change);
    counted.push(device.accountChanges());
  }
  expect(counted).toEqual([1, 1, 2, 3]);
});
