/*
 * Runs the app's real account client against an in-memory sandbox world, so that both sides of the
 * HTTP interface are tested together. Each test calls open for a world of its own, signed in as
 * the first person, and no orders, balances or sign-in codes are shared between tests. The tests
 * act through the client as a phone would, and reach into the account object for what happens
 * elsewhere, such as a payment arriving or a code running out. The steps inside a test build on
 * each other: later balances are measured against the one read before the first payment.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createAccountClient } from '../../src/features/control-plane/clients/account-client';
import { createAccountRequests } from '../../src/features/control-plane/clients/account-requests';
import { createCloudTransport } from '../../src/features/control-plane/clients/cloud-transport';
import { createTokenRefresh } from '../../src/features/control-plane/clients/token-refresh';
import { createReadEpochService } from '../../src/features/control-plane/realtime/read-epoch-service';
import { createWorld } from '../world';

/** The app's own account client, in front of the sandbox. */
function open() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  // One refresh object serves both the transport and the requests; two would not know of each
  // other.
  const refresh = createTokenRefresh();
  const request = createAccountRequests({
    clock,
    refresh,
    cloud: createCloudTransport({ http: world.http, clock, refresh }),
    currentReadEpoch: createReadEpochService().currentReadEpoch,
    metering: { recordTraffic: () => undefined, classifyAccountPath: () => '' },
  });
  const { account, settings } = world;
  const [person] = account.people;
  if (person === undefined) throw new Error('nobody lives here');
  // The token is issued directly, so no test has to sign in first.
  const { access_token: token } = account.tokens.issue(person.id, 'phone');
  return { world, account, person, token, service: settings.accountBaseUrl, client: createAccountClient(request) };
}

it('sells credits, and tells where they went', async () => {
  const { world, account, token, service, client } = open();
  const pages: unknown[][] = [];
  // An empty cursor asks for the first page and undefined ends the loop, so the two must not be
  // mixed up.
  for (let cursor: string | undefined = ''; cursor !== undefined;) {
    const page = await client.getBillingStatement(service, token, { limit: 50, cursor });
    pages.push([...page.items]);
    cursor = page.has_more ? page.next_cursor : undefined;
  }
  // The sandbox makes up 120 past entries by default, which gives two full pages and a rest of 20.
  // This must be read before anything is bought, as each credit adds an entry.
  expect(pages.map(({ length }) => length)).toEqual([50, 50, 20]);

  const { balance } = await client.getPointBalance(service, token);
  const [product] = (await client.listRechargeProducts(service, token)) as readonly { readonly id: string }[];
  const order = await client.createPaymentOrder(service, token, product?.id ?? '', 'wechat');
  const id = String(order['id']);
  const statusOf = async () => (await client.getPaymentOrder(service, token, id))['status'];
  expect(await statusOf()).toBe('pending');
  account.billing.settle(id, 'paid');
  // A paid order has its new status, but the balance must not have moved yet.
  expect([await statusOf(), (await client.getPointBalance(service, token)).balance]).toEqual(['paid', balance]);
  // The address is opened twice on purpose: the balance may rise by 60 only once.
  for (const _time of ['once', 'twice']) await world.http.request({ method: 'GET', url: String(order['qrCodeUrl']) });
  expect([await statusOf(), (await client.getPointBalance(service, token)).balance]).toEqual(['credited', balance + 60]);

  const purchase = { productId: 'orvo.credits-300', transactionId: 't1', jws: 'signed' };
  // The same purchase is confirmed twice. Both replies show the balance with 60 from the order and
  // 315 from the App Store, but only the first was applied.
  for (const applied of [true, false])
    expect(await client.confirmAppleIap(service, token, purchase)).toMatchObject({
      orderId: 'IAP-t1',
      applied,
      balance: balance + 60 + 315,
    });
});

it('signs a phone in by the code on a computer, while it counts', async () => {
  const { account, person, service, client } = open();
  const codes = account.signInCodes;
  // The ticket is what follows t= in the address that the computer shows.
  const show = () => codes.show(person, '晓禾的工作电脑').split('t=')[1] ?? '';
  const id = show();
  expect(await client.scanQrTicket(service, id, 'Orvo')).toMatchObject({ pcName: '晓禾的工作电脑' });
  // The order matters: the ticket is scanned, then confirmed, and only then exchanged for a
  // session.
  await client.confirmQrTicket(service, id, 'phone', 'Orvo');
  expect(codes.stateOf(person)).toBe('confirmed');
  expect((await client.exchangeQrTicket(service, id, 'phone')).userID).toBe(String(person.id));

  const old = show();
  // Expiring comes before the scan here, so the scan itself is refused with 410.
  codes.expire();
  await expect(client.scanQrTicket(service, old, 'Orvo')).rejects.toMatchObject({ status: 410 });
  const taken = show();
  await client.scanQrTicket(service, taken, 'Orvo');
  // Here the scan still succeeds and the code is spent afterwards, so it is the confirmation that
  // fails, with 409.
  codes.spend();
  await expect(client.confirmQrTicket(service, taken, 'phone', 'Orvo')).rejects.toMatchObject({ status: 409 });
});
