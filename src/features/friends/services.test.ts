import { expect, it } from 'vitest';
import type { JsonRecord } from '../../../lib/json';
import { connectedSeed, openCore } from '../../../tests/core';
import { createMemoryHttp, type MemoryReply } from '../../platform/http/memory';
import { createAccountCalls } from '../control-plane/account/account-calls';
import type { Computer } from '../control-plane/clients/computer';
import { createFriends } from './friends';
import { createInvitations } from './invitations';
import { createLetters } from './letters';
import { readCardConversations } from './read-card-conversations';
import { readFriendsComputers } from './read-computers';
import { findFriendChange, type FriendChange } from './was-done';

const token = `${'aB3-_'.repeat(8)}xyM`;

function open(answer: () => MemoryReply | Promise<MemoryReply>) {
  const sent: string[] = [];
  const old: string[] = [];
  const http = createMemoryHttp(({ method, url }) => {
    sent.push(`${method} ${new URL(url).pathname.replace('/api/v1/user/friends', '')}`);
    return answer();
  });
  const { core } = openCore({ seed: connectedSeed, surroundings: { http } });
  core.deps.outdated.add(({ domain }) => old.push(domain));
  const accountCalls = createAccountCalls(core);
  const friends = createFriends(core, { accountCalls, later: {} });
  return {
    sent,
    old,
    friends,
    ask: accountCalls.ask,
    invitations: createInvitations(core, { friends, later: {} }),
    storage: core.deps.storage,
  };
}

it('says which saved lists a command has changed, also when its answer is lost', async () => {
  const { friends, old } = open(() => ({ status: 500 }));
  await friends.friendCommand('requests.accept', { id: '0b7c1a52-9d3e-4f60-8a21-6c5d4e3f2a1b' }).catch(() => undefined);
  expect(old.splice(0)).toEqual(['friend-list', 'friend-requests', 'friend-conversations']);
  await friends.friendCommand('list').catch(() => undefined);
  expect(old).toEqual([]);
});

it('knows from a new notification that the lists are old, not from the first one nor from a new cursor', async () => {
  let unread = 1;
  let visits = 0;
  const { friends, old } = open(() => ({ body: `{"unreadCount":${unread},"throughCursor":"bell.${++visits}.v1"}` }));
  await friends.friendCommand('notifications.unread-count');
  await friends.friendCommand('notifications.list');
  expect(old).toEqual([]);
  unread = 2;
  await friends.friendCommand('notifications.list');
  await friends.friendCommand('notifications.unread-count');
  expect(old).toEqual(['friend-list', 'friend-requests', 'friend-conversations', 'friend-notification-count']);
});

it('keeps of the last card between two people as much as a list shows', async () => {
  const last_card = { type: 'text', text: '长'.repeat(50_000), payload: '{}' };
  const { ask } = open(() => ({
    body: JSON.stringify({
      items: [
        { peer_id: '7', last_card },
        { peer_id: '8', last_card: null },
      ],
    }),
  }));
  expect(await readCardConversations(ask)).toEqual([
    { peer_id: '7', last_card: { type: 'text', text: `${'长'.repeat(199)}…` } },
    { peer_id: '8', last_card: null },
  ]);
});

it('claims an invitation once, and keeps it for another time unless it is refused for good', async () => {
  let reply: MemoryReply = { status: 503, body: '{"error":"busy"}' };
  const { invitations, sent, storage } = open(() => reply);
  await invitations.keepInvite(token);
  const both = [token, `zezovur://invite/${token}`].map((form) => invitations.claimInvite(form));
  expect((await Promise.allSettled(both)).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect([sent, await invitations.waitingInvite()]).toEqual([['POST /invites/claim'], token]);

  reply = { body: '{"status":"pending"}' };
  expect([await invitations.claimInvite(token), await storage.loadPendingInviteTicket()]).toEqual(['pending', null]);

  await invitations.keepInvite(token);
  reply = { status: 410, body: '{"error":"friend_invite_invalid"}' };
  await expect(invitations.claimInvite(token)).rejects.toMatchObject({ code: 'friend_invite_invalid' });
  expect(await invitations.waitingInvite()).toBeNull();
});

it('asks the computer once more when the sign-in had run out, and says why it refuses', async () => {
  const replies: unknown[] = [
    { status: 401 },
    {},
    { ok: true, data: null },
    { ok: false, error: { code: 'friend_unavailable' } },
    { ok: false },
  ];
  const asked: string[] = [];
  const calls = {
    callFriendsBridge(path: string) {
      asked.push(path);
      const reply = replies.shift();
      // oxlint-disable-next-line typescript/prefer-promise-reject-errors
      return typeof reply === 'object' && reply !== null && 'status' in reply ? Promise.reject(reply) : Promise.resolve(reply);
    },
  };
  const computer = { sealed: (question: (...args: readonly unknown[]) => unknown) => question(calls, '7') } as unknown as Computer;
  const { core } = openCore({});
  const letters = createLetters(core, { computer, later: {} });
  expect(await letters.bridgeCommand('messages.list')).toBeNull();
  expect(asked).toEqual(['command', 'chat/me', 'command']);
  await expect(letters.askBridge('chat/prepare')).rejects.toThrow('friend_unavailable');
  await expect(letters.askBridge('chat/prepare')).rejects.toThrow('friend_bridge_failed');
});

it('keeps what was known of a friend whose computers cannot be asked about', async () => {
  const device = (name: string, validUntil: unknown) => ({ deviceId: name, name, validUntil, reception: { capability: 'agent.session' } });
  const replies: Record<string, unknown> = {
    1: { items: [device('new', 2000), device('over', 1000), device('odd', '3000')] },
    3: { items: [] },
  };
  const ask = async (_operation: string, { peer }: { readonly peer?: unknown } = {}) => {
    if (peer === undefined) return { items: ['1', '2', '3'].map((userId) => ({ userId, nickname: `friend ${userId}` })) };
    const reply = replies[String(peer as string)];
    if (reply === undefined) throw new Error('away');
    return reply;
  };
  const known = await readFriendsComputers(ask, 1000, [
    { userId: '2', nickname: 'friend 2', remark: '', orvoId: '', avatar: '', devices: [{ deviceId: 'old', name: 'old', hasAgent: true }] },
  ]);
  expect(known.map(({ nickname, devices }) => `${nickname}: ${devices.map(({ name }) => name).join()}`)).toEqual([
    'friend 1: new',
    'friend 2: old',
  ]);
  delete replies[1];
  delete replies[3];
  await expect(readFriendsComputers(ask, 1000, known)).rejects.toThrow('away');
});

it('sees in the lists what was done without an answer, and believes only their end that somebody is missing', async () => {
  const pages: Record<string, unknown> = {
    'list ': { items: [{ userId: '1' }], nextCursor: '1' },
    'list 1': { items: [{ userId: '2' }], nextCursor: null },
    'blocked.list ': { items: [{ peerId: '3' }] },
    'requests.list ': { items: [{ id: 'a', status: 'accepted' }] },
    'invite.list ': { items: 'busy' },
  };
  const ask = (operation: string, { cursor = '' }: JsonRecord = {}) => Promise.resolve(pages[`${operation} ${cursor as string}`]);
  const wasDone = async (change: FriendChange, params: JsonRecord) => {
    const found = await findFriendChange(ask, change, params)?.().catch(() => 'unknown');
    return found === null ? 'done' : found;
  };
  const ofPeople = (change: FriendChange) => Promise.all(['1', '2', '3'].map((peer) => wasDone(change, { peer })));
  expect(await ofPeople('remove')).toEqual([undefined, undefined, 'done']);
  expect(await ofPeople('block')).toEqual([undefined, undefined, 'done']);
  expect(await ofPeople('unblock')).toEqual(['done', 'done', undefined]);
  expect(await Promise.all(['a', 'b'].map((id) => wasDone('requests.accept', { id })))).toEqual(['done', 'unknown']);
  expect([await wasDone('invite.revoke', { id: 'a' }), findFriendChange(ask, 'add', {})]).toEqual(['unknown', undefined]);
});
