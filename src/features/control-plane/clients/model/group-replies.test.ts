import { expect, it } from 'vitest';
import { CodedError, UserError } from '../../../../../lib/coded-error';
import { isRefusal } from '../../../../../lib/write-or-find';
import { groupDetailOf, groupInvitesOf, groupListOf, groupMessagesOf, judgeGroupReply } from './group-replies';

const judged = (status: number, text: string) => {
  try {
    return judgeGroupReply({ status, text });
  } catch (error) {
    return error instanceof UserError ? [error.text, isRefusal(error)] : error;
  }
};

it.each([
  [200, '{"code":0,"data":{"items":[]}}', { items: [] }],
  [200, '{"items":[]}', { items: [] }],
  [200, '{"code":0,"data":null}', { code: 0, data: null }],
  [200, '{"code":"E1","name":"灯笼"}', { code: 'E1', name: '灯笼' }],
  [200, 'ok', {}],
  [200, '<html>', new CodedError('invalid_response')],
  [200, '{"code":40301,"message":"你已不在群里"}', ['你已不在群里', true]],
  [403, '{"code":40301,"message":"你已不在群里"}', ['你已不在群里', true]],
  [404, '{"code":40401}', ['HTTP 404', true]],
  [500, '<html>', ['HTTP 500', false]],
  [502, '{"message":" "}', ['HTTP 502', false]],
])('judges %i %s', (status, text, result) => {
  expect(judged(status, text)).toEqual(result);
});

it('takes what it can read, and no group without an id', () => {
  expect(groupListOf([{ groupId: 'g1', name: 7, lastMessage: null }, { name: 'x' }, null])).toEqual([
    { groupId: 'g1', name: '', memberCount: 0 },
  ]);
  expect(groupInvitesOf([{ inviteId: 'i1', memberType: 'robot' }])).toMatchObject([{ memberType: 'human', groupName: '' }]);
  expect(groupMessagesOf([{ messageId: 'm1', senderType: 'agent', mentions: ['a', 3] }, {}])).toMatchObject([
    { senderType: 'agent', mentions: ['a'], text: '' },
  ]);
  expect(groupMessagesOf(undefined)).toEqual([]);
  expect(() => groupDetailOf({})).toThrow('invalid_response');
});
