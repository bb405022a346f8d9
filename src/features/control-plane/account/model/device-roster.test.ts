import { expect, it } from 'vitest';
import { codedError, tellUser } from '../../../../../lib/coded-error';
import { failureText } from '../../core/failure-text';
import { decodeDeviceChoice } from './device-choice';
import { buildDeviceRefreshMessage, mapAccountDeviceSession, mergeDeviceRoster } from './device-roster';

const day = 86_400;
const session = (device_id: string, last_seen_at: number, more = {}) =>
  mapAccountDeviceSession({ device_id, last_seen_at, platform: 'macOS', status: 'active', ...more }, 0);

it('calls only those computers online that were found just now', () => {
  const [yesterday, today] = [session('yesterday', day), session('today', 2 * day)];
  if (yesterday === null || today === null) throw new Error('not mapped');
  const roster = mergeDeviceRoster([yesterday, { ...today, status: 'online' }], [{ ...yesterday, status: 'running' }]);
  expect(roster.map(({ id, status }) => `${id} ${status}`)).toEqual(['yesterday running', 'today offline']);
  expect([roster, roster.slice(0, 1), []].map(buildDeviceRefreshMessage)).toEqual([
    '已刷新，1 台在线，1 台离线',
    '已刷新，发现 1 台在线 PC',
    '已刷新，当前没有 PC 记录',
  ]);
});

it('reads what the account service knows of a device', () => {
  expect(session('a', 0, { last_login_at: day, device_name: ' ', platform: '' })).toMatchObject({
    name: 'Orvo 设备',
    platform: 'unknown',
    status: 'offline',
    lastSeenAt: '1970-01-02T00:00:00.000Z',
  });
  expect([session('', 1), session('a', 1, { status: 'ended' }), mapAccountDeviceSession(null, 0)]).toEqual([null, null, null]);
});

const choice = { version: 1, owner: 'me', deviceId: 'x'.repeat(512) };

it.each<[string, unknown]>([
  ['a long id', { ...choice, deviceId: 'x'.repeat(513) }],
  ['a blank id', { ...choice, deviceId: ' ' }],
  ['another field', { ...choice, savedBy: 'me' }],
  ['another version', { ...choice, version: '1' }],
  ['another owner', { ...choice, owner: 'me/' }],
  ['a list', []],
])('takes a saved choice only as it was written, and not with %s', (_, value) => {
  expect(decodeDeviceChoice(choice, 'me')).toEqual(choice);
  expect(() => decodeDeviceChoice(value, 'me')).toThrow('device_choice_invalid');
});

it('never shows people a code or a complaint of the program', () => {
  const failures = [
    tellUser('没有网络'),
    tellUser('No network'),
    new Error('内部错误'),
    new Error('storage_failed'),
    new TypeError('x is undefined'),
    codedError('request_timeout'),
    'odd',
  ];
  expect(failures.map((failure) => failureText(failure, '请重试'))).toEqual([
    '没有网络',
    'No network',
    '请重试',
    '请重试',
    '请重试',
    '请求超时，请检查网络后重试。',
    '请重试',
  ]);
});
