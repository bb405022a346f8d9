/*
 * Checks how a friend command becomes a request to the account service, and which commands are
 * refused before that. The helper `ask` wraps an operation with its parameters and runs the
 * conversion, which validates first and only then looks for a route. A command therefore ends in
 * one of three ways: a request, `invalid_request`, or `local_device_operation_required` when it is
 * valid but has no route.
 */
import { expect, it } from 'vitest';
import { relationshipRequest, validateRelationshipCommand } from './friend-commands';
import { inviteLink } from './invite-token';

const id = '0b7c1a52-9d3e-4f60-8a21-6c5d4e3f2a1b';
/**
 * 40 characters and 3 more make 43. In base64url the last of 43 characters has two spare bits,
 * zero in `M` but not in `N`; a row below expects the `N` form to be refused.
 */
const token = `${'aB3-_'.repeat(8)}xyM`;
const F = '/api/v1/user/friends';
const ask = (operation: string, params: object = {}) => relationshipRequest({ operation, params });

// The fox takes two UTF-16 units but counts as one character of a name, so 48 of them fit the
// limit of 50.
it.each<[string, object, string, object?]>([
  ['list', {}, `GET ${F}`],
  ['list', { cursor: '9223372036854775807', limit: 100 }, `GET ${F}?before=9223372036854775807&limit=100`],
  ['search', { phone: ' 13800138002 ', limit: 1 }, `GET ${F}/search?q=13800138002&type=phone&limit=1`],
  ['search', { orvoId: 'a&b c' }, `GET ${F}/search?q=a%26b+c&type=orvo_id`],
  ['add', { invite: ` ${inviteLink(token)}\n` }, `POST ${F}/invites/claim`, { token }],
  ['remark', { peer: '7', name: ` ${'🦊'.repeat(48)} ` }, `PUT ${F}/7/remark`, { remark: '🦊'.repeat(48) }],
  ['remark', { peer: '7', name: ' ' }, `PUT ${F}/7/remark`, { remark: '' }],
  ['unblock', { peer: '7' }, `DELETE ${F}/7/block`],
  ['requests.accept', { id }, `POST ${F}/requests/${id}/accept`],
  ['notifications.list', { unread: 'true', cursor: 'a.b.c', limit: 20 }, `GET ${F}/notifications?cursor=a.b.c&limit=20&unread=true`],
  ['notifications.read-all', { through: 'a.b.c' }, `POST ${F}/notifications/read-all`, { throughCursor: 'a.b.c' }],
  ['devices.list', {}, `GET ${F}/devices`],
  [
    'human.verify',
    { purpose: 'friend.phone', target: '13800138002', id, x: 272 },
    `POST ${F}/human/verify`,
    { purpose: 'friend.phone', target: '13800138002', id, x: 272 },
  ],
])('%s %j asks the account service', (operation, params, line, body) => {
  const request = ask(operation, params);
  // A row without a fourth value leaves `body` undefined, so the request must carry none.
  expect([`${request.method} ${request.path}`, request.body]).toEqual([line, body]);
});

// Many rows miss a rule by one: an id ending in 808 instead of 807, a name of 51 characters, or
// 7501 two-byte letters, which make 15,002 bytes against 15,000.
it.each<[string, object]>([
  ['toString', {}],
  ['show', {}],
  ['show', { peer: '9223372036854775808' }],
  ['show', { peer: '07' }],
  ['show', { peer: '7', limit: 1 }],
  ['show', { peer: undefined }],
  ['list', { limit: 0 }],
  ['list', { limit: '20' }],
  ['list', { cursor: id }],
  ['requests.list', { cursor: '7' }],
  ['notifications.list', { unread: true }],
  ['notifications.read-all', { through: 'a.b' }],
  ['search', {}],
  ['search', { phone: '1', orvoId: 'a' }],
  ['remark', { peer: '7', name: 'x'.repeat(51) }],
  ['remark', { peer: '7', name: 'a\tb' }],
  ['add', { invite: '13800138002' }],
  ['add', { invite: `${inviteLink(token)}A` }],
  ['add', { invite: token.replace(/M$/, 'N') }],
  ['human.verify', { purpose: 'friend.phone', target: '13800138002', id }],
  ['human.begin', { purpose: 'friend.share.code', target: '13800138002' }],
  ['invite.phone', { phone: '13800138002' }],
  ['messages.list', { conversation: 'person:7', before: 1, after: 1 }],
  ['messages.list', { conversation: 'person:7/../8' }],
  ['send', { to: '7', text: ' ' }],
  ['send', { to: '7', text: '\ud83e' }],
  ['send', { to: '7', text: 'é'.repeat(7501) }],
  ['send', { to: '7/-x', text: 'a' }],
])('refuses %s %j before anything is sent', (operation, params) => {
  expect(() => ask(operation, params)).toThrow('invalid_request');
});

it('leaves to the computer what only the computer can do', () => {
  // One space and 7499 two-byte letters come to 14,999 bytes, just within the limit.
  expect(validateRelationshipCommand({ operation: 'send', params: { to: '@mara.pc', text: ` ${'é'.repeat(7499)}` } }).operation).toBe(
    'send',
  );
  expect(() => ask('send', { to: '7/pc-1', text: 'a' })).toThrow('local_device_operation_required');
  // `devices.list` goes either way: without a peer it has a request, with one it is left to the
  // computer.
  expect(() => ask('devices.list', { peer: '7' })).toThrow('local_device_operation_required');
  expect(() => relationshipRequest({ operation: 'list' })).toThrow('invalid_request');
  expect(() => relationshipRequest({ operation: 'list', params: {}, more: 1 })).toThrow('invalid_request');
});
