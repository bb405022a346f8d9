import { expect, it } from 'vitest';
import { createAccountDoor } from '../../../features/control-plane/account/account-door';
import type { AccountClient } from '../../../features/control-plane/clients/account-client';
import { OrvoRequestError } from '../../../features/control-plane/clients/model/request-errors';
import { createQrLogin } from './qr-login';
import { parseQrTicketId } from './qr-ticket';

type Parts = Parameters<typeof createQrLogin>[0];

/** `answers` has the status with which the service refuses a step. */
function open(answers: { scan?: number; confirm?: number; exchange?: number; user?: boolean } = {}) {
  const asked: string[] = [];
  const step = (name: 'scan' | 'confirm' | 'exchange', reply: object) => async () => {
    asked.push(name);
    const status = answers[name];
    if (status !== undefined) throw new OrvoRequestError(status, 'no');
    return reply;
  };
  const client = {
    scanQrTicket: step('scan', { pcName: ' Studio ' }),
    confirmQrTicket: step('confirm', {}),
    exchangeQrTicket: step('exchange', {}),
  };
  const { changeAccount: change } = createAccountDoor(
    () => client as unknown as AccountClient,
    () => false,
  );
  const state = {
    runtimeConfig: { accountBaseUrl: 'https://account.test' },
    accountUser: answers.user === false ? null : {},
    error: null,
    ensureQrDeviceIdentity: async () => ({ deviceId: 'phone', deviceName: 'Phone' }),
    loginWithQrExchange: async () => undefined,
  };
  const login = createQrLogin({ change, read: () => state } as unknown as Parts);
  const seen = () => {
    const { phase, alert, confirming } = login.state.getState();
    return [phase, alert?.text ?? '', confirming];
  };
  return { login, asked, answers, seen };
}

it('reads the ticket of a link or a bare one', () => {
  const codes = {
    'zezovur://qr-login?t=a%2Fb': 'a/b',
    ' ZEZOVUR://QR-LOGIN?x=1&t=one&t=two ': 'one',
    'zezovur://qr-login?T=one': null,
    'zezovur://qr-login?t=%E0%A4%A': null,
    'zezovur://qr-login': null,
    ticket_8: 'ticket_8',
    ticket7: null,
    'https://orvo.example/': null,
  };
  expect(Object.fromEntries(Object.keys(codes).map((code) => [code, parseQrTicketId(code)]))).toEqual(codes);
});

it.each([
  ['the user agrees', {}],
  ['nobody knows whether the service has heard that', { confirm: 502 }],
])('takes one code of the many that the camera tells of, and signs in when %s', async (_, answers) => {
  const { login, asked, seen } = open(answers);
  await login.handleScanned('https://orvo.example/');
  const scans = ['ticket_1', 'ticket_1', 'ticket_2'].map((code) => login.handleScanned(code));
  expect(seen()[1]).toContain('不是 Orvo 登录二维码');
  await Promise.all(scans);
  expect([seen(), login.state.getState().ticket]).toEqual([
    ['confirm', '', false],
    { ticketId: 'ticket_1', pcName: 'Studio', scannedAt: 0 },
  ]);
  await Promise.all([login.handleConfirm(), login.handleConfirm()]);
  expect([asked, seen()]).toEqual([
    ['scan', 'confirm', 'exchange'],
    ['confirm', '已确认，正在登录…', true],
  ]);
});

it('goes on from every refusal', async () => {
  const refusals = [
    [{ scan: 404 }, 'expired', '二维码已过期，请在电脑上重新生成'],
    [{ scan: 429 }, 'scanning', '操作过于频繁，请稍后再扫'],
    [{ scan: 500 }, 'expired', '没有收到答复，请在电脑上刷新二维码后重新扫码'],
    [{ confirm: 410 }, 'expired', '二维码已过期，请在电脑上重新生成'],
    [{ confirm: 409 }, 'scanning', '二维码状态已变化，请重新扫码'],
    [{ exchange: 429 }, 'confirm', '操作过于频繁，请稍后再试'],
    [{ user: false }, 'confirm', '扫码登录失败，请重试'],
  ] as const;
  for (const [answers, phase, text] of refusals) {
    const { login, seen, asked } = open(answers);
    await login.handleScanned('ticket_1');
    await login.handleConfirm();
    expect(seen()).toEqual([phase, text, false]);
    login.scanAgain();
    await login.handleScanned('ticket_1');
    expect(asked.filter((name) => name === 'scan')).toHaveLength(2);
  }
});
