import { expect, it } from 'vitest';
import { troubles } from '../../../sandbox/wire/troubles';
import { connectedPhone, startPhone, type WholePhone } from '../../../tests/whole-phone';
import { createMemoryContentCache } from '../../platform/content-cache/memory';
import { createMemoryFiles } from '../../platform/files/memory';
import { createShelf } from '../control-plane/assets/shelf';
import type { HeavyQuoteView } from './model/quote';
import { createRequestIds } from './request-ids';

const MB = 1_048_576;
const PERSON = 204_811;

const pickedBy = ({ files }: WholePhone, name = '图纸.pdf', size = 3 * MB) => {
  const uri = `${files.cacheDirectory}${name}`;
  files.writeBytes(uri, 0, new Uint8Array(size).fill(7));
  return { uri, name, mime: 'application/pdf', size };
};
const rowsOf = async (phone: WholePhone) => {
  const list = await phone.finish(phone.state().listHeavyUploads());
  return list?.status === 'fulfilled' ? list.value.rows.map(({ state, upload }) => [state, upload?.status ?? null]) : 'failed';
};
const copiesOn = ({ files }: WholePhone) => {
  const place = `${files.documentDirectory}orvo-heavy/`;
  return files.info(place) === null ? [] : files.list(place);
};

it('rests while its account has left, and goes on when that is back; nobody else sees it', async () => {
  const { phone, world, clock } = await connectedPhone();
  const ease = world.faults.add({ path: '/parts/', method: 'PUT', delayMs: 2000 });
  await phone.finish(phone.state().startPickedHeavyUpload(pickedBy(phone)));
  await clock.advance(3000);
  await phone.finish(phone.state().logoutAccount());
  const sent = () => world.log.find({ path: '/parts/' }).length;
  const before = sent();
  await phone.finish(phone.state().loginToAccount('13800138002', 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice('pc-nordlicht'));
  await clock.advance(60_000);
  expect([await rowsOf(phone), sent()]).toEqual([[], before]);
  ease();
  await phone.finish(phone.state().logoutAccount());
  await phone.finish(phone.state().loginToAccount('13800138001', 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice('pc-studio'));
  await clock.advance(20_000);
  expect(await rowsOf(phone)).toEqual([['complete', null]]);
  expect([world.heavyPool.money.bills(PERSON).length, copiesOn(phone)]).toEqual([1, []]);
  phone.host.dispose();
});

it('makes one order of a file that is picked twice before the first order is known', async () => {
  const { phone, world, clock } = await connectedPhone();
  const ease = world.faults.add({ path: '/parts/', method: 'PUT', delayMs: 2000 });
  const leaving = new AbortController();
  const pick = (signal?: AbortSignal) => phone.state().startPickedHeavyUpload(pickedBy(phone), signal);
  const slow = world.faults.add({ path: '/heavy-transfers', method: 'POST', replyMs: 500, times: 3 });
  const all = Promise.allSettled([pick(), pick(), pick(leaving.signal)]);
  await clock.advance(400);
  leaving.abort();
  await phone.finish(all);
  slow();
  ease();
  await clock.advance(20_000);
  expect(await rowsOf(phone)).toEqual([['complete', null]]);
  expect([world.heavyPool.money.bills(PERSON).length, copiesOn(phone)]).toEqual([1, []]);
  phone.host.dispose();
});

it('orders anew when the server answers with an order that is over', async () => {
  const { phone, world, clock } = await connectedPhone();
  const file = pickedBy(phone);
  const sha256 = await phone.deps.platform.largeFiles.hashFile(file.uri);
  const old = { id: `ht_${'0'.repeat(32)}`, deviceId: 'pc-studio', size: file.size, sha256, partBytes: MB, partCount: 3, state: 'expired' };
  const body = JSON.stringify({ transfer: old });
  world.faults.add({ path: '/heavy-transfers', method: 'POST', times: 1, answer: { status: 200, body } });
  await phone.finish(phone.state().startPickedHeavyUpload(file));
  await clock.advance(10_000);
  expect(await rowsOf(phone)).toEqual([['complete', null]]);
  phone.host.dispose();
});

it.each(['/parts/0?', '/complete'])('takes the page of somebody on the way for no answer: %s', async (path) => {
  const { phone, world, clock } = await connectedPhone();
  world.faults.add(troubles.portal(path, 1));
  await phone.finish(phone.state().startPickedHeavyUpload(pickedBy(phone)));
  await clock.advance(20_000);
  expect(await rowsOf(phone)).toEqual([['complete', null]]);
  phone.host.dispose();
});

it('asks anew when the price has changed while its user thought about it, and charges what was agreed to last', async () => {
  const { phone, world } = await connectedPhone();
  const { uri, name, mime, size } = pickedBy(phone, '合同.pdf', 150_000);
  const sha256 = await phone.deps.platform.largeFiles.hashFile(uri);
  const asked: number[] = [];
  const confirm = ({ totalMicroYuan }: HeavyQuoteView) => {
    if (asked.push(totalMicroYuan) === 1) world.heavyPool.money.raise();
    return Promise.resolve(true);
  };
  const file = { uri, name, mime, size, sha256 };
  await phone.finish(phone.services().pool.continueAttachment({ file, reservationId: 'lease', requireInitialConsent: true, confirm }));
  expect(asked).toEqual([180, 360]);
  expect(world.heavyPool.money.bills(PERSON).map(({ chargedMicroYuan }) => chargedMicroYuan)).toEqual([360]);
  phone.host.dispose();
});

it('brings a file that the computer has forgotten there again as long as that costs nothing', async () => {
  const { phone, world, clock, computer } = await connectedPhone();
  world.faults.add({ door: 'lan', lose: 'request' });
  computer.direct.available = false;
  world.lines.break();
  await clock.advance(20_000);
  const { uri, name, mime, size } = pickedBy(phone, '合同.pdf', 150_000);
  const localRef = await phone.deps.drafts.retainDraftAttachmentBytes('owner', 'draft', uri, size);
  const file = { uri, name, mime, size, sha256: localRef.sha256 };
  const { pool, attachments } = phone.services();
  const confirm = () => Promise.resolve(true);
  const sent = await phone.finish(pool.continueAttachment({ file, reservationId: localRef.leaseId, requireInitialConsent: true, confirm }));
  const stagingId = `relay:${sent?.status === 'fulfilled' ? sent.value : ''}`;
  const kept = { stagingId, name, mime, size, kind: 'file', localRef } as const;
  const composer = { schema: 1, ownerKey: 'owner', key: 'draft', revision: 1, attachments: [kept] } as const;
  const prompt = { attachments: [{ stagingRef: stagingId }], composer };
  const again = () => phone.finish(attachments.nameFiles(prompt, new AbortController().signal, true));
  expect(await again()).toEqual({ status: 'fulfilled', value: prompt.attachments });
  world.heavyPool.expire();
  expect(await again()).toMatchObject({ status: 'rejected' });
  expect(world.heavyPool.money.bills(PERSON).map(({ chargedMicroYuan }) => chargedMicroYuan)).toEqual([180]);
  phone.host.dispose();
});

it('sends nothing that its user cannot pay, and shows what was given back', async () => {
  const { phone, world } = await connectedPhone();
  Object.assign(world.heavyPool.money.purseOf(PERSON), { experience: 0, monthly: 0, paid: 0 });
  const { uri, name, mime, size } = pickedBy(phone, '合同.pdf', 150_000);
  const file = { uri, name, mime, size, sha256: await phone.deps.platform.largeFiles.hashFile(uri) };
  const confirm = () => Promise.resolve(true);
  const { pool } = phone.services();
  const sent = await phone.finish(pool.continueAttachment({ file, reservationId: 'lease', requireInitialConsent: false, confirm }));
  expect(sent).toMatchObject({ status: 'rejected', reason: { code: 'http_402' } });
  expect([world.log.find({ path: '/continue-' }).length, world.log.find({ path: '/parts/' }).length]).toEqual([2, 0]);
  const entry = { orderId: 'ho_1', state: 'refunded', updatedAt: 0, actualBytes: 0, chargedMicroYuan: -180 };
  const body = JSON.stringify({ experienceMicroYuan: -1, netMicroYuan: -5, entries: [entry] });
  world.faults.add({ path: '/statement', instead: { status: 200, body } });
  expect(await phone.finish(phone.state().readHeavyStatement())).toMatchObject({ value: { entries: [entry] } });
  phone.host.dispose();
});

it('sends less and less often what the server does not take, and shows its room also when that is overdrawn', async () => {
  const { phone, world, clock } = await connectedPhone();
  world.faults.add({ path: '/parts/', method: 'PUT', answer: { status: 500 } });
  await phone.finish(phone.state().startPickedHeavyUpload(pickedBy(phone)));
  await clock.advance(3_600_000);
  expect(world.log.find({ path: '/parts/0?' }).length).toBeLessThan(12);
  const body = JSON.stringify({ transfers: [], spaceRemainingBytes: -5 });
  world.faults.add({ path: '?deviceId=', instead: { status: 200, body } });
  expect(await phone.finish(phone.state().listHeavyUploads())).toMatchObject({ value: { spaceRemainingBytes: -5 } });
  phone.host.dispose();
});

it('leaves no half copy on a full disk', async () => {
  const { phone } = await connectedPhone();
  const { largeFiles } = phone.deps.platform;
  const copy = largeFiles.copy.bind(largeFiles);
  Object.assign(largeFiles, {
    async copy(source: string, uri: string) {
      await copy(source, uri);
      throw new Error('disk_full');
    },
  });
  expect(await phone.finish(phone.state().startPickedHeavyUpload(pickedBy(phone)))).toMatchObject({ status: 'rejected' });
  expect(copiesOn(phone)).toEqual([]);
  phone.host.dispose();
});

it('uploads once and reads for money once, however many pages of the app are open', async () => {
  const { phone, world, clock, kept } = await connectedPhone();
  const size = 2 * MB;
  const ease = world.faults.add({ path: '/parts/', method: 'PUT', delayMs: 20_000 });
  await phone.finish(phone.state().startPickedHeavyUpload({ ...pickedBy(phone, '灯笼.mp4', size), mime: 'video/mp4' }));
  const { heavyRequests, platform } = phone.deps;
  // Each page has read the records of the shelf when it began.
  const shelf = createShelf({ files: createMemoryFiles(), largeFiles: platform.largeFiles, clock });
  const other = startPhone(world, clock, kept, undefined, { heavyRequests, shelf });
  await clock.advance(10_000);
  ease();
  await clock.advance(20_000);
  expect(world.log.find({ path: '/parts/', method: 'PUT' }).length).toBe(2);
  const list = await phone.finish(phone.state().listHeavyUploads());
  const film = list?.status === 'fulfilled' ? list.value.rows.find(({ parentId }) => parentId !== undefined) : undefined;
  const both = [phone, other].map((one) => one.services().pool.filmFile(film?.id ?? ''));
  expect(await phone.finish(Promise.all(both))).toMatchObject({ status: 'fulfilled' });
  expect(world.heavyPool.money.bills(PERSON)[0]?.actualBytes).toBe(size);
  phone.host.dispose();
  other.host.dispose();
});

it('gives one name to a request that two pages make at once', async () => {
  const contentCache = createMemoryContentCache();
  let at = 0;
  const page = () => createRequestIds({ contentCache, clock: { wall: () => ++at }, random: Math.random });
  const [one, two] = await Promise.all([page(), page()].map((ids) => ids.acquireHeavyIntent('read', ['film', 0])));
  expect(one?.id).toBe(two?.id);
});
