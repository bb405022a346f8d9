import { expect, it } from 'vitest';
import type { FaultRule } from '../../../sandbox/wire/faults';
import { troubles as named } from '../../../sandbox/wire/troubles';
import { openComposer } from '../../../tests/composer';
import { connectedPhone, startPhone, type WholePhone } from '../../../tests/whole-phone';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';

const words = deviceCopy().attachments;
type Place = 'home' | 'hotel' | 'cellar';
const picture = (name: string) => ({ name, bytes: new Uint8Array(5000).fill(name.length) });

/** At home, behind a relay, or where only the tunnel leads to the computer. */
async function arrive(place: Place = 'home', jpegBytes?: number) {
  const home = await connectedPhone();
  const { phone, clock, world, computer, resting } = home;
  const [session = ''] = resting;
  const go = async (next: Place) => {
    world.faults.clear();
    if (next !== 'home') world.faults.add({ door: 'lan', lose: 'request' });
    computer.direct.available = next !== 'cellar';
    computer.terrain.route = next === 'hotel' ? 'relay' : 'direct';
    computer.direct.cut();
    world.lines.break();
    phone.networkInfo.set({ type: next === 'home' ? 'wifi' : 'cellular', connected: true });
    await clock.advance(30_000);
  };
  await home.open(session);
  await go(place);
  const composer = openComposer(phone, session, jpegBytes);
  await clock.advance(1000);
  const { finish } = phone;
  return {
    ...home,
    ...composer,
    go,
    pick: (...args: Parameters<typeof composer.picking.pick>) => finish(composer.picking.pick(...args)),
    write: (text: string) => {
      composer.editor.write(text, text.length);
    },
    /** What stands in the newest message. */
    shown: () =>
      phone
        .state()
        .activeSessionRows.findLast((row) => row.kind === 'user')
        ?.parts.map((part) => (part.type === 'text' ? part.text : part.type === 'file' ? part.file.name : part.name)),
  };
}

/** What a photo is refused with that only the paid pool could carry. */
const price = expect.stringContaining('300000 B') as string;

it('two photos are in the box at once, and go out together although they were still on their way', async () => {
  const { taken, picking, write, send, phone, clock, world, inBox, told, shown } = await arrive();
  const ease = world.faults.add({ path: '/upload/', delayMs: 1000 });
  taken.push([picture('a.heic'), picture('bb.heic')]);
  const picked = picking.pick('library', false);
  await clock.advance(500);
  expect(inBox()).toEqual(['a.jpg 待上传', 'bb.jpg 待上传']);
  write('see');
  const sent = phone.finish(send());
  await clock.advance(4000);
  ease();
  await Promise.all([sent, phone.finish(picked)]);
  await clock.advance(2000);
  expect([told, inBox(), shown()]).toEqual([[], [], ['see', 'a.jpg', 'bb.jpg']]);
});

/** Not every road carries its name. */
const aPhoto = expect.stringMatching(/\.jpe?g$/) as string;

it.each<[string, Place, troubles: readonly FaultRule[]]>([
  ['while they travel', 'home', []],
  ['as their road is lost', 'home', [{ door: 'lan', lose: 'request' }]],
  ['as the line of events falls silent', 'home', [named.muteEvents(2)]],
  ['where only the tunnel leads to the computer', 'cellar', []],
])('two photos go out once with a message that is sent %s', async (_, place, troubles) => {
  const { taken, picking, isPlacing, write, send, phone, clock, world, resting, told, shown } = await arrive(place);
  for (const path of ['/upload/', '/staging']) world.faults.add({ path, delayMs: 1000, times: 2 });
  taken.push([picture('a.heic'), picture('bb.heic')]);
  const picked = picking.pick('library', false);
  while (!isPlacing()) await Promise.resolve();
  write('see');
  const sent = phone.finish(send());
  await clock.advance(500);
  for (const trouble of troubles) world.faults.add(trouble);
  if (troubles.length > 0) world.lines.break();
  await Promise.all([sent, phone.finish(picked)]);
  await clock.advance(10_000);
  const back = openComposer(phone, resting[0] ?? '');
  await clock.advance(500);
  expect([told, back.inBox(), back.editor.store.getState().text, shown()]).toEqual([[], [], '', ['see', aPhoto, aPhoto]]);
});

it('a press that comes before a photo is ready waits for it, and sends nothing without it', async () => {
  const { taken, picking, isPlacing, write, send, phone, clock, inBox, told, shown } = await arrive('cellar', 300_000);
  const before = shown();
  taken.push([picture('a.heic')]);
  const picked = picking.pick('library', false);
  while (!isPlacing()) await Promise.resolve();
  write('see');
  await phone.finish(Promise.all([send(), picked]));
  await clock.advance(2000);
  expect([inBox(), told, shown()]).toEqual([[], [price], before]);
});

it('photos find their box also when their page has gone meanwhile', async () => {
  const { taken, picking, isPlacing, editor, phone, clock, resting } = await arrive();
  taken.push([picture('a.heic'), picture('bb.heic')]);
  const picked = picking.pick('library', false);
  while (!isPlacing()) await Promise.resolve();
  editor.leave();
  const back = openComposer(phone, resting[0] ?? '');
  await phone.finish(picked);
  await clock.advance(500);
  expect(back.inBox()).toEqual(['a.jpg', 'bb.jpg']);
});

it.each<[string, (phone: WholePhone) => Promise<unknown>]>([
  ['signs out', ({ state }) => state().logoutAccount()],
  ['goes to another computer', ({ state }) => state().connectToDevice('pc-attic')],
])('whoever %s while a photo travels hears no more of it', async (_, leave) => {
  const { taken, picking, write, send, editor, phone, clock, world, inBox, told } = await arrive();
  world.faults.add({ path: '/upload/', delayMs: 1000 });
  taken.push([picture('a.heic')]);
  const picked = phone.finish(picking.pick('library', false));
  await clock.advance(500);
  write('see');
  const sent = phone.finish(send());
  await clock.advance(500);
  const left = phone.finish(leave(phone));
  editor.leave();
  await Promise.all([picked, sent, left]);
  await clock.advance(20_000);
  expect([told, inBox()]).toEqual([[], ['a.jpg 待上传']]);
});

it('a file that the user takes out while it travels does not come back', async () => {
  const { taken, picking, attaching, editor, phone, clock, world, inBox, told } = await arrive();
  const ease = world.faults.add({ path: '/upload/', delayMs: 1000 });
  taken.push([{ name: 'plan.pdf', mime: 'application/pdf', bytes: new Uint8Array(10) }]);
  const picked = picking.pick('document', false);
  await clock.advance(500);
  const [attachment] = editor.store.getState().attachments;
  if (attachment !== undefined) await phone.finish(attaching.remove(attachment));
  ease();
  await phone.finish(picked);
  expect([inBox(), told]).toEqual([[], []]);
});

it.each<
  [
    string,
    Place,
    'camera' | 'library' | 'document',
    names: readonly string[],
    jpegBytes: number,
    inBox: readonly string[],
    told: readonly string[],
  ]
>([
  ['five pictures', 'home', 'library', ['a', 'b', 'c', 'd', 'e'], 1000, [], [words.imageLimit(4)]],
  ['a small photo over a relay', 'hotel', 'library', ['a'], 1000, ['a.jpg'], []],
  ['a small photo through the tunnel', 'cellar', 'library', ['a'], 1000, ['a.jpg'], []],
  ['a large photo through the tunnel', 'cellar', 'library', ['a'], 300_000, [], [price]],
  ['the same from the camera', 'cellar', 'camera', ['a'], 300_000, ['a.jpg 待上传'], [words.channelUnavailable]],
  ['a larger photo over a relay', 'hotel', 'library', ['a'], 300_000, ['a.jpg 待上传'], [words.quotaNotReady]],
])('%s is picked at the %s from the %s', async (_, place, source, names, jpegBytes, expected, reasons) => {
  const { taken, pick, inBox, told } = await arrive(place, jpegBytes);
  taken.push(names.map(picture));
  await pick(source, true);
  expect([inBox(), told]).toEqual([expected, reasons]);
});

it.each([
  ['home', { delayMs: 4000 }],
  ['cellar', { lose: 'request' }],
] as const)('a small photo whose way through the cloud is cut goes from the %s all the same', async (next, trouble) => {
  const { taken, picking, go, send, write, phone, clock, world, inBox, told, shown } = await arrive('cellar', 1000);
  taken.push([picture('a.heic')]);
  const mend = world.faults.add({ path: '/staging', ...trouble });
  const picked = picking.pick('library', false);
  await clock.advance(700);
  if (next === 'home') await go(next);
  await phone.finish(picked);
  expect([inBox(), told]).toEqual([['a.jpg'], []]);
  mend();
  write('see');
  await phone.finish(send());
  await clock.advance(2000);
  expect([inBox(), shown()]).toEqual([[], ['see', 'a.jpg']]);
});

it('a photo goes out though its user has pressed right after the start, and the line is slow', async () => {
  const { taken, pick, phone, clock, world, kept, resting, computer } = await arrive();
  taken.push([picture('a.heic')]);
  await pick('library', false);
  await clock.advance(1000);
  phone.host.dispose();
  world.faults.add({ delayMs: 1500 });
  const next = startPhone(world, clock, kept);
  await clock.advance(300);
  const { editor, send, told, inBox } = openComposer(next, resting[0] ?? '');
  await clock.advance(200);
  editor.write('early', 5);
  await next.finish(send());
  await clock.advance(10_000);
  const said = computer.engine.sessions.get(resting[0] ?? '')?.items.findLast(({ message }) => message.role === 'user');
  expect([inBox(), told, said?.message.parts.length]).toEqual([[], [], 2]);
});

it('what could not go waits in the box, and goes from home', async () => {
  const { taken, pick, send, phone, clock, go, inBox, told, shown, write } = await arrive('hotel', 300_000);
  taken.push([picture('a.heic')]);
  await pick('library', false);
  write('see');
  await phone.finish(send());
  expect([inBox(), told.length]).toEqual([['a.jpg 待上传'], 2]);
  await go('home');
  await phone.finish(send());
  await clock.advance(2000);
  expect([inBox(), shown()]).toEqual([[], ['see', 'a.jpg']]);
});

it.each([
  ['the price', 'GET', deviceCopy().heavy.unavailable],
  ['the order', 'POST', deviceCopy().outcome.unknown],
])('a page of somebody on the way in place of %s is no word about the draft', async (_, method, text) => {
  const { taken, pick, world, inBox, told } = await arrive('cellar');
  taken.push([{ name: 'plan.zip', mime: 'application/zip', bytes: new Uint8Array(3_000_000) }]);
  const body = '<!doctype html><h1>Hotel</h1>';
  world.faults.add({ path: '/heavy-transfers', method, answer: { status: 200, headers: { 'content-type': 'text/html' }, body } });
  await pick('document', false);
  expect([inBox(), told]).toEqual([[], [text]]);
  expect(world.heavyPool.money.bills(204_811)).toEqual([]);
});

it('a file whose copy is gone has to be picked again', async () => {
  const { taken, pick, editor, phone, send, go, inBox, told } = await arrive('cellar', 300_000);
  taken.push([picture('a.heic')]);
  await pick('camera', false);
  const { localRef } = editor.store.getState().attachments[0] ?? {};
  if (localRef !== undefined) await phone.deps.platform.largeFiles.delete(localRef.uri);
  await go('home');
  await phone.finish(send());
  expect([inBox(), told.at(-1)]).toEqual([['a.jpg 待上传'], words.sourceChanged]);
});

it('a computer that has started anew gets the files of a prompt once more, however long they take', async () => {
  const { taken: photos, pick, send, write, phone, clock, computer, world, inBox, told, shown } = await arrive();
  photos.push([picture('a.heic')]);
  await pick('library', false);
  expect(inBox()).toEqual(['a.jpg']);
  computer.engine.restart({ forgets: true });
  await clock.advance(20_000);
  world.faults.add({ path: '/upload/chunk', delayMs: 8000 });
  write('see');
  await phone.finish(send());
  await clock.advance(20_000);
  expect([inBox(), told, shown()]).toEqual([[], [], ['see', 'a.jpg']]);
  const taken = computer.engine.sessions.all().flatMap(({ items }) => items.flatMap(({ message }) => message.parts));
  expect(taken.filter(({ text }) => text === 'see')).toHaveLength(1);
});

it('a cloud that has forgotten a photo holds up no message', async () => {
  const { taken, pick, send, write, phone, clock, world, inBox, told, shown } = await arrive('cellar');
  taken.push([picture('a.heic')]);
  await pick('library', false);
  const answer = { status: 404, headers: { 'content-type': 'application/json' }, body: '{"error":{"code":"staging.not_found"}}' };
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, answer });
  write('see');
  await phone.finish(send());
  await clock.advance(5000);
  expect([inBox(), told, shown()?.length]).toEqual([[], [], 2]);
});

it.each<[photo: Place, document: Place]>([
  ['cellar', 'home'],
  ['hotel', 'home'],
  ['home', 'cellar'],
])('a photo from the %s and a document from the %s go out together', async (photo, document) => {
  const { taken, pick, editor, phone, clock, go, write, send, world, inBox, told, shown } = await arrive(photo);
  taken.push([picture('a.heic')]);
  await pick('library', false);
  await go(document);
  // Shared from another app, so that it stands in the box whatever the road is.
  const { context } = editor.desk.props();
  const uri = `${phone.files.cacheDirectory}plan.pdf`;
  phone.files.writeBytes(uri, 0, new Uint8Array(10));
  if (context === null) throw new Error('no draft');
  const localRef = await phone.deps.drafts.retainDraftAttachmentBytes(context.ownerKey, context.key, uri, 10);
  const attachment = { stagingId: '', name: 'plan.pdf', mime: 'application/pdf', size: 10, kind: 'file', localRef } as const;
  await phone.deps.drafts.changeComposerDraft(context.ownerKey, context.key, { kind: 'attachment', attachment });
  write('see');
  await phone.finish(send());
  await clock.advance(3000);
  expect([inBox(), told, shown()?.length]).toEqual([[], [], 3]);
  expect(world.heavyPool.money.bills(204_811).length).toBe(document === 'home' ? 0 : 1);
});

it.each<Place>(['hotel', 'cellar'])(
  'of what came to the computer at home a document holds up the rest at the %s, and can stay',
  async (place) => {
    const { taken, pick, send, write, phone, clock, go, inBox, told, shown, editor } = await arrive();
    taken.push([picture('a.heic')], [{ name: 'plan.pdf', mime: 'application/pdf', bytes: new Uint8Array(10) }]);
    await pick('library', false);
    await pick('document', false);
    await go(place);
    write('see');
    await phone.finish(send());
    expect([inBox(), told]).toEqual([['a.jpg', 'plan.pdf'], [words.channelUnavailable]]);
    await phone.finish(send(true));
    await clock.advance(6000);
    expect([inBox(), editor.store.getState().text, told.length, shown()?.length]).toEqual([['plan.pdf'], '', 1, 2]);
    await go('home');
    await phone.finish(send());
    await clock.advance(6000);
    expect([inBox(), shown()]).toEqual([[], ['plan.pdf']]);
  },
);

it.each<Place>(['hotel', 'cellar'])('a photo that is sent at the door of the home goes out from the %s', async (place) => {
  const { taken, pick, write, send, phone, clock, world, go, shown } = await arrive();
  taken.push([picture('a.heic')]);
  await pick('library', false);
  write('see');
  world.faults.add({ door: 'lan', lose: 'request' });
  world.lines.break();
  const sent = phone.finish(send());
  await go(place);
  await sent;
  await clock.advance(8000);
  expect([shown()?.length, phone.state().activeSessionRows.at(-1)?.kind]).toEqual([2, 'assistant']);
});

it('takes a video beside as many photos as a message holds, and none when they are in the box already', async () => {
  const { taken, pick, inBox, told } = await arrive();
  const video = { name: 'shop.mov', mime: 'video/quicktime', bytes: new Uint8Array(10) };
  taken.push([...['a', 'bb', 'ccc', 'dddd'].map(picture), video], [video]);
  await pick('library', false);
  expect([inBox(), told]).toEqual([['a.jpg', 'bb.jpg', 'ccc.jpg', 'dddd.jpg', 'shop.jpg'], []]);
  await pick('library', false);
  expect([inBox().length, told]).toEqual([5, [words.imageLimit(4)]]);
});

it('of videos only the first one counts, with its first picture and a line about it', async () => {
  const { taken, pick, editor, inBox, told } = await arrive();
  const video = { name: '店铺.mov', mime: 'video/quicktime', seconds: 12.34, bytes: new Uint8Array(1_572_864) };
  taken.push([video, picture('a.heic'), { ...video, name: 'other.mov' }]);
  await pick('library', false);
  expect([inBox(), told]).toEqual([['a.jpg', '店铺.jpg'], [words.extraVideos]]);
  expect(editor.store.getState().text).toBe('〔视频 店铺.mov(时长 12.3s/大小 1.5MB)〕');
});
