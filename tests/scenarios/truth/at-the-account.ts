// Everything that people change at the account service, by the names of the calls that carry it.
import { wait } from '../../../lib/clock';
import { mara, xiaohe, zhou } from '../../../sandbox/people/who';
import { deactivateTexts } from '../../../src/components/account/deactivate-texts';
import { endingFailure, formFailure } from '../../../src/components/account/form-failure';
import { createQrLogin } from '../../../src/components/account/qr/qr-login';
import { passwordResetTexts, signInTexts } from '../../../src/components/account/texts';
import { createCreditService } from '../../../src/components/billing/app-store/credit-service';
import { createIapRechargeController, initialIapPanelState } from '../../../src/components/billing/app-store/iap-recharge';
import { createRecharge, type Recharge } from '../../../src/components/billing/recharge';
import { createAccountDoor } from '../../../src/features/control-plane/account/account-door';
import type { AccountWrite } from '../../../src/features/control-plane/clients/writes';
import { answerCard } from '../../../src/features/friends/answer-card';
import { answerGroupInvite, createGroupMaker, createGroupSender, leaveGroup } from '../../../src/features/friends/groups';
import { friendFailureText } from '../../../src/features/friends/model/friend-errors';
import { rememberTry } from '../../../src/features/friends/write-once';
import { createMemoryAppState } from '../../../src/platform/app-state/memory';
import { createMemoryPurchaseStore } from '../../../src/platform/purchases/memory';
import { play, told, type Home, type Play } from './play';

const PHONE = '13800138001';
const NEW_PASSWORD = 'Orvo2028x';

const doorOf = ({ phone }: Home) => createAccountDoor(phone.host.accountClient, () => false);
const addressOf = ({ phone }: Home) => phone.state().runtimeConfig.accountBaseUrl;
const accountOf = ({ phone }: Home) => ({ ask: phone.state().askAccount, write: phone.state().writeAccount });
const codeFor = ({ world }: Home, purpose: string) =>
  world.account.codes.messages.findLast((message) => message.purpose === purpose)?.code ?? '';
const codeIsThere = (purpose: string) => (home: Home) => codeFor(home, purpose) !== '';
const signOut = ({ phone }: Home) => phone.answer(phone.state().logoutAccount());
const isSignedIn = ({ phone }: Home) => phone.state().accountUser !== null;
const loginWords = async ({ phone }: Home, login: Promise<unknown>) => {
  await login;
  return phone.state().error;
};

const scanner = (home: Home) => createQrLogin({ change: doorOf(home).changeAccount, read: home.phone.state });
const showCode = async (home: Home) => {
  await signOut(home);
  const person = home.world.account.people.find(({ id }) => id === xiaohe);
  if (person === undefined) throw new Error('nobody');
  return { login: scanner(home), person, code: home.world.account.signInCodes.show(person, 'Studio') };
};
const scanned = async (home: Home) => {
  const shown = await showCode(home);
  await home.phone.answer(shown.login.handleScanned(shown.code));
  return shown;
};
type Shown = Awaited<ReturnType<typeof showCode>>;
const confirm = async (_: Home, { login }: Shown) => {
  await login.handleConfirm();
  const { alert } = login.state.getState();
  return alert?.kind === 'error' ? alert.text : null;
};

const openAppStore = async (home: Home) => {
  const { store, update } = createMemoryPurchaseStore([]);
  let state = initialIapPanelState;
  const controller = createIapRechargeController({ store, ...createCreditService(accountOf(home)) }, (next) => {
    state = next;
  });
  await home.phone.answer(controller.load());
  return { update, now: () => state, before: state.balance ?? 0 };
};
type AppStore = Awaited<ReturnType<typeof openAppStore>>;

const groupDoors = (home: Home) => ({
  ...accountOf(home),
  me: String(xiaohe),
  isHere: () => true,
});
const firstGroup = ({ world }: Home) => world.society.groups.of(xiaohe)[0]?.id ?? '';
const says = (error: unknown) => friendFailureText('zh-CN', error, '发送失败');

const unusedHere = 'no page of this app does it';

export const atTheAccount: Readonly<Record<AccountWrite, Play | readonly Play[] | string>> = {
  sendLoginCode: play({
    request: { method: 'POST', path: '/auth/sms/send' },
    act: (home) =>
      told(
        doorOf(home).changeAccount((client) => client.sendLoginCode(addressOf(home), PHONE)),
        (error) => formFailure(error, signInTexts.codeUnconfirmed),
      ),
    isDone: codeIsThere('login'),
    isUnseen: true,
  }),
  sendResetPasswordCode: play({
    request: { method: 'POST', path: '/auth/sms/send' },
    act: (home) =>
      told(
        doorOf(home).changeAccount((client) => client.sendResetPasswordCode(addressOf(home), PHONE)),
        (error) => formFailure(error, signInTexts.codeUnconfirmed),
      ),
    isDone: codeIsThere('reset_password'),
    isUnseen: true,
  }),
  sendDeactivateCode: play({
    request: { method: 'POST', path: '/auth/sms/send' },
    act: (home) =>
      told(
        doorOf(home).changeAccount((client) => client.sendDeactivateCode(addressOf(home), PHONE)),
        (error) => endingFailure(error, deactivateTexts.codeNotSent, signInTexts.codeUnconfirmed),
      ),
    isDone: codeIsThere('deactivate'),
    isUnseen: true,
  }),
  resetPassword: play({
    request: { method: 'POST', path: '/auth/password/reset' },
    prepare: (home) => home.phone.answer(home.phone.host.accountClient().sendResetPasswordCode(addressOf(home), PHONE)),
    act: (home) =>
      told(
        doorOf(home).changeAccount((client) => client.resetPassword(addressOf(home), PHONE, codeFor(home, 'reset_password'), NEW_PASSWORD)),
        (error) => formFailure(error, passwordResetTexts.unconfirmed),
      ),
    isDone: ({ world }) => world.account.people.find(({ id }) => id === xiaohe)?.password === NEW_PASSWORD,
    isUnseen: true,
  }),
  requestDeactivate: play({
    request: { method: 'POST', path: '/account/deactivate' },
    prepare: (home) => home.phone.answer(home.phone.host.accountClient().sendDeactivateCode(addressOf(home), PHONE)),
    act: (home) =>
      told(
        accountOf(home).write((calls) => calls.requestDeactivate(codeFor(home, 'deactivate')), undefined),
        (error) => endingFailure(error, deactivateTexts.failed, deactivateTexts.unconfirmed),
      ),
    isDone: ({ world }) => world.account.people.find(({ id }) => id === xiaohe)?.deactivated === true,
    isUnseen: true,
  }),
  loginByPassword: play({
    request: { method: 'POST', path: '/auth/login/password' },
    prepare: signOut,
    act: (home) => loginWords(home, home.phone.state().loginToAccount(PHONE, 'Orvo2027')),
    isDone: isSignedIn,
  }),
  loginByCode: play({
    request: { method: 'POST', path: '/auth/login/code' },
    async prepare(home) {
      await signOut(home);
      await home.phone.answer(home.phone.host.accountClient().sendLoginCode(addressOf(home), PHONE));
    },
    act: (home) => loginWords(home, home.phone.state().loginToAccountByCode(PHONE, codeFor(home, 'login'))),
    isDone: isSignedIn,
  }),
  scanQrTicket: play<Shown>({
    request: { method: 'POST', path: '/scan' },
    prepare: showCode,
    async act(_, { login, code }) {
      await login.handleScanned(code);
      return login.state.getState().alert?.text ?? null;
    },
    isDone: ({ world }, { person }) => world.account.signInCodes.stateOf(person) === 'scanned',
    isUnseen: true,
  }),
  confirmQrTicket: play<Shown>({
    request: { method: 'POST', path: '/confirm' },
    prepare: scanned,
    act: confirm,
    isDone: isSignedIn,
  }),
  exchangeQrTicket: play<Shown>({
    request: { method: 'POST', path: '/exchange' },
    prepare: scanned,
    act: confirm,
    isDone: isSignedIn,
    isUnseen: true,
  }),

  createPaymentOrder: play<Recharge>({
    request: { method: 'POST', path: '/billing/payment-orders' },
    prepare: async (home) => {
      const recharge = createRecharge({ account: accountOf(home), clock: home.clock, appState: createMemoryAppState() });
      recharge.open();
      await home.clock.advance(1000);
      return recharge;
    },
    async act(_, recharge) {
      await recharge.pay();
      return recharge.state.getState().error;
    },
    isDone: ({ world }) => world.account.billing.orders().length > 0,
    isUnseen: true,
  }),
  confirmAppleIap: play<AppStore>({
    request: { method: 'POST', path: '/apple-iap/confirm' },
    prepare: openAppStore,
    async act({ clock }, { update, now }) {
      const productId = now().rows[0]?.appleProductId ?? '';
      update({ productId, transactionId: '712', jws: 'signed', pending: false, raw: null });
      await wait(clock, 10_000);
      return now().error;
    },
    isDone: async (home, { before }) => {
      const { balance } = await home.phone.answer(home.phone.state().askAccount((calls) => calls.getPointBalance()));
      return balance > before;
    },
    isUnseen: true,
  }),

  createGroup: play({
    request: { method: 'POST', path: '/friends/groups' },
    act: (home) => {
      const member = { accountId: String(mara), memberType: 'human' as const, displayName: '' };
      return told(createGroupMaker(groupDoors(home))('夏天', [member], true), says);
    },
    isDone: ({ world }) => world.society.groups.all().some(({ name }) => name === '夏天'),
  }),
  answerGroupInvite: play<string>({
    request: { method: 'POST', path: '/accept' },
    prepare: async ({ world }) => {
      const { groups } = world.society;
      const group = groups.create({ accountId: String(zhou), memberType: 'human', displayName: '' }, '秋天', []);
      groups.invite(group, zhou, { accountId: String(xiaohe), memberType: 'human', displayName: '' });
      return group.id;
    },
    async act(home, id) {
      const { ask, write } = accountOf(home);
      const invites = await ask((calls) => calls.getGroupInvites());
      const invite = invites.find(({ groupName }) => groupName === '秋天')?.inviteId ?? id;
      return told(answerGroupInvite(write, ask, invite, 'accept'), says);
    },
    isDone: ({ world }, id) => {
      const group = world.society.groups.get(id);
      return group !== undefined && world.society.groups.personIn(group, xiaohe) !== undefined;
    },
  }),
  sendGroupMessage: play({
    request: { method: 'POST', path: '/messages' },
    act: (home) => told(createGroupSender(groupDoors(home), firstGroup(home), rememberTry())('周四发货', [], true), says),
    isDone: (home) => home.world.society.groups.get(firstGroup(home))?.messages.some(({ text }) => text === '周四发货') === true,
  }),
  leaveGroup: play<string>({
    request: { method: 'POST', path: '/leave' },
    prepare: async (home) => firstGroup(home),
    act: ({ phone }, id) => told(leaveGroup(phone.state().writeAccount, phone.state().askAccount, id), says),
    isDone: ({ world }, id) => {
      const group = world.society.groups.get(id);
      return group === undefined || world.society.groups.personIn(group, xiaohe) === undefined;
    },
  }),

  sendCard: 'played among the letters: a text to a friend while the computer is away',
  acceptCard: play<string>({
    request: { method: 'POST', path: '/accept' },
    prepare: async ({ world }) => {
      const card = { from: mara, to: [xiaohe], type: 'app-invite', text: '', payload: '', lastsMs: 0 };
      const sent = world.society.cards.send(card);
      return typeof sent === 'string' ? sent : sent.id;
    },
    act: (home, id) => told(answerCard(accountOf(home), String(mara), id, 'accept'), says),
    isDone: ({ world }, id) => world.society.cards.between(mara, xiaohe).some((card) => card.id === id && card.status === 'accepted'),
  }),
  declineCard: 'the other button beside acceptCard',
  markCardsReadWith: 'goes with looking at them; nobody is told',
  markCardRead: unusedHere,
  dismissCard: unusedHere,
  followUser: unusedHere,
  unfollowUser: unusedHere,
  blockUser: unusedHere,
  unblockUser: unusedHere,
  removeFollower: unusedHere,
  deleteFriend: unusedHere,
  updateRemark: unusedHere,
  approveFollowRequest: unusedHere,
  declineFollowRequest: unusedHere,
  withdrawFollowRequest: unusedHere,
  createInviteLink: unusedHere,
  claimInviteLink: unusedHere,
  revokeInviteLink: unusedHere,
};
