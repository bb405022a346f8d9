// Everything that people do with each other: friends by the names of the commands, and letters through the computer.
import { ok } from 'node:assert/strict';
import { fieldsOf, isText } from '../../../lib/json';
import { jonas, mara, xiaohe, zhou } from '../../../sandbox/people/who';
import { readAccountCard } from '../../../src/features/friends/model/account-card';
import { friendFailureText } from '../../../src/features/friends/model/friend-errors';
import { createTextSender, type Way } from '../../../src/features/friends/send-text';
import { createShareCeremony } from '../../../src/features/friends/share-ceremony';
import type { FriendChange } from '../../../src/features/friends/was-done';
import { rememberTry } from '../../../src/features/friends/write-once';
import { play, told, type Home, type Play } from './play';

const says = (error: unknown) => friendFailureText('zh-CN', error, '操作失败');
const peer = String(mara);

const command =
  (operation: FriendChange, paramsOf: (id: string) => Readonly<Record<string, string>> = () => ({ peer })) =>
  ({ phone }: Home, id = '') =>
    told(phone.state().friendCommand(operation, paramsOf(id)), says);
const byId = (id: string) => ({ id });

const F = '/api/v1/user/friends';
const requestFrom = async ({ world }: Home) => world.society.requests.ask(jonas, xiaohe).id;
const requestTo = async ({ world }: Home) => world.society.requests.ask(xiaohe, jonas).id;
const became =
  (status: string, direction: string) =>
  ({ world }: Home, id: string) =>
    world.society.requests.of(xiaohe, direction).some((request) => request.id === id && request.status === status);
const unread = ({ world }: Home) => world.society.bell.of(xiaohe).filter(({ read }) => !read);

const answering = (answer: 'accept' | 'decline', status: string): Play =>
  play<string>({
    request: { method: 'POST', path: `/${answer}` },
    prepare: requestFrom,
    act: command(`requests.${answer}`, byId),
    isDone: became(status, 'incoming'),
  });

const WORDS = '周四发货';
const write = (way: Way) => (home: Home) => {
  const { askBridge, bridgeCommand, askAccount, writeAccount } = home.phone.state();
  const send = createTextSender({
    to: { kind: 'person', person: peer },
    askBridge,
    bridgeCommand,
    sendCard: (person, text, find) => writeAccount((calls) => calls.sendCard({ to: [person], type: 'text', text }), find),
    readCards: async (person) => (await askAccount((calls) => calls.getCardsWith(person))).flatMap((card) => readAccountCard(card) ?? []),
    makeKey: () => 'key-1',
    lastTry: rememberTry(),
    isHere: () => true,
  });
  return told(send(WORDS, way, true), says);
};

export const amongPeople: Readonly<Record<FriendChange | 'send a letter' | 'send a card' | 'share a computer', Play>> = {
  add: play<string>({
    request: { method: 'POST', path: '/invites/claim' },
    prepare: async ({ world }) => world.society.requests.invite(jonas).token,
    act: ({ phone }, token) => told(phone.state().claimInvite(token), says),
    isDone: ({ world }) => world.society.requests.of(xiaohe, 'outgoing').some(({ recipient }) => recipient === jonas),
    isUnseen: true,
  }),
  remove: play({
    request: { method: 'DELETE', path: `${F}/` },
    act: command('remove'),
    isDone: ({ world }) => !world.society.ties.areFriends(xiaohe, mara),
  }),
  remark: play({
    request: { method: 'PUT', path: '/remark' },
    act: command('remark', () => ({ peer, name: ' 玛拉 ' })),
    isDone: ({ world }) => world.society.ties.remarkOf(xiaohe, mara) === '玛拉',
  }),
  block: play({
    request: { method: 'POST', path: '/block' },
    act: command('block'),
    isDone: ({ world }) => world.society.ties.areApart(xiaohe, mara),
  }),
  unblock: play({
    request: { method: 'DELETE', path: '/block' },
    async prepare({ world }) {
      world.society.ties.block(xiaohe, mara);
      return '';
    },
    act: command('unblock'),
    isDone: ({ world }) => !world.society.ties.areApart(xiaohe, mara),
  }),
  'requests.accept': answering('accept', 'accepted'),
  'requests.decline': answering('decline', 'declined'),
  'requests.withdraw': play<string>({
    request: { method: 'POST', path: '/withdraw' },
    prepare: requestTo,
    act: command('requests.withdraw', byId),
    isDone: became('withdrawn', 'outgoing'),
  }),
  'invite.create': play({
    request: { method: 'POST', path: `${F}/invites` },
    async act({ phone }) {
      const invitation = phone.state().friendCommand('invite.create');
      // Without its token nobody can be invited.
      return told(
        invitation.then((reply) => {
          ok(fieldsOf(reply)['token']);
        }),
        says,
      );
    },
    isDone: ({ world }) => world.society.requests.invitesOf(xiaohe).length > 0,
    isUnseen: true,
  }),
  'invite.revoke': play<string>({
    request: { method: 'DELETE', path: `${F}/invites/` },
    prepare: async ({ world }) => world.society.requests.invite(xiaohe).id,
    act: command('invite.revoke', byId),
    isDone: ({ world }, id) => world.society.requests.invitesOf(xiaohe).some((one) => one.id === id && one.revokedAt !== undefined),
  }),
  'notifications.read': play<string>({
    request: { method: 'POST', path: '/read' },
    async prepare(home) {
      await requestFrom(home);
      return unread(home)[0]?.id ?? '';
    },
    act: command('notifications.read', byId),
    isDone: (home, id) => unread(home).every((one) => one.id !== id),
  }),
  'notifications.read-all': play<string>({
    request: { method: 'POST', path: '/read-all' },
    async prepare(home) {
      await requestFrom(home);
      const { throughCursor } = fieldsOf(await home.phone.answer(home.phone.state().friendCommand('notifications.unread-count')));
      return isText(throughCursor) ? throughCursor : '';
    },
    act: command('notifications.read-all', (through) => ({ through })),
    isDone: (home) => unread(home).length === 0,
    isUnseen: true,
  }),

  'send a letter': play({
    request: { method: 'POST', path: '/frends/command' },
    act: write('letters'),
    isDone: ({ world }) => JSON.stringify(world.society.post.messages(mara, `person:${xiaohe}`, {})).includes(WORDS),
  }),
  'send a card': play({
    request: { method: 'POST', path: '/api/v1/user/cards' },
    act: write('cards'),
    isDone: ({ world }) => world.society.cards.between(xiaohe, mara).some(({ text }) => text === WORDS),
  }),
  'share a computer': play<ReturnType<typeof createShareCeremony>>({
    request: { method: 'POST', path: '/client/finish' },
    async prepare({ phone }) {
      const { askBridge, openComputer } = phone.state();
      const ceremony = createShareCeremony({ askBridge, openComputer, person: String(zhou), request: undefined, duration: 'month' });
      await phone.answer(ceremony.begin('month'));
      return ceremony;
    },
    async act(_, ceremony) {
      await ceremony.finish('13800138001', 'Orvo2027');
      const { failure } = ceremony.state();
      return failure === null ? null : says(failure.error);
    },
    isDone: ({ world }) => world.society.ties.openTo(zhou).some(({ owner }) => owner === xiaohe),
  }),
};
