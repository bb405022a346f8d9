/*
 * Moves files between phone and computer while the line breaks or the app goes to the background.
 * Two stories push a document through the composer's picker and watch the parts in the request
 * log; the third asks for a picture by the path that an answer names, then fetches its bytes and
 * compares hashes. Transfers are started without being awaited, so that the story can interfere by
 * the manual clock and await the outcome later. Every story connects its own phone and disposes of
 * it.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { sha256Hex } from '../../lib/sha256';
import { directoryOf } from '../../src/features/control-plane/sessions/model/state/conversation';
import { openComposer } from '../composer';
import { connectedPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

const MB = 1_048_576;

/** 60 MB leave the phone, the line is cut at half, and they go on there over the next one. */
async function sendLargeDocument({ say }: Stage) {
  const home = await connectedPhone();
  const { phone, clock, world, resting } = home;
  const [session = ''] = resting;
  await home.open(session);
  await clock.advance(10_000);
  const { picking, editor, taken, send, told, inBox } = openComposer(phone, session);
  await clock.advance(500);
  const bytes = new Uint8Array(60 * MB).fill(7);
  // Where each requested part began, in MB. [0, 32] therefore means two requests, one from the
  // start and one from 32 MB on.
  const asked = () => world.log.find({ path: '/upload/chunk' }).map(({ path }) => Number(/offset=(\d+)/.exec(path)?.[1]) / MB);

  // Holding the second part for 3 s keeps the upload from ending before the line is cut.
  const ease = world.faults.add({ path: `offset=${32 * MB}`, delayMs: 3000 });
  taken.push([{ name: '图纸.pdf', mime: 'application/pdf', bytes }]);
  // Kept as a promise: the upload only moves on while the clock is advanced below.
  const picked = picking.pick('document', false);
  // Steps of 100 ms until the first part has been asked for. The limit of 10 s of clock time ends
  // the loop if none is, and the comparison below then fails.
  for (let waited = 0; asked().length < 1 && waited < 10_000; waited += 100) await clock.advance(100);
  await clock.advance(500);
  world.lines.break();
  await phone.finish(picked);
  ease();
  // The file is in the box, the user was told nothing, and no offset appears twice.
  deepEqual([inBox(), told, asked()], [['图纸.pdf'], [], [0, 32]]);
  say('the line is cut at half: it goes on there by itself, and nothing travels twice');
  editor.write('看图纸', 3);
  await phone.finish(send());
  await clock.advance(2000);
  // Sending empties the box and adds no part to the list: the prompt refers to what is already on
  // the computer.
  deepEqual([inBox(), asked()], [[], [0, 32]]);
  say('the prompt names the whole');
  const parts = phone.state().activeSessionRows.findLast((row) => row.kind === 'user')?.parts ?? [];
  const file = parts.find((part) => part.type === 'file')?.file;
  // The id is the hash of the whole content, so a lost or doubled part would show as a different
  // id.
  equal(file?.assetId, sha256Hex(bytes));
  phone.host.dispose();
}

/** The user looks at another app while 100 MB travel; all of them arrive. */
async function leaveMeanwhile({ say }: Stage) {
  const home = await connectedPhone();
  const { phone, clock, world, resting } = home;
  const [session = ''] = resting;
  await home.open(session);
  await clock.advance(10_000);
  const { picking, taken, told, inBox } = openComposer(phone, session);
  await clock.advance(500);
  // At 9 s for a part, the first is still travelling when the app goes to the background after 5
  // s.
  const ease = world.faults.add({ path: '/upload/chunk', delayMs: 9000 });
  taken.push([{ name: '视频.zip', mime: 'application/zip', bytes: new Uint8Array(100 * MB) }]);
  const picked = picking.pick('document', false);
  await clock.advance(5000);
  phone.appState.set('background');
  await clock.advance(20_000);
  phone.appState.set('active');
  await clock.advance(3000);
  ease();
  await phone.finish(picked);
  deepEqual([inBox(), told], [['视频.zip'], []]);
  say(`the app was away for 20 s: ${world.log.find({ path: '/upload/chunk' }).length} parts, all there`);
  phone.host.dispose();
}

/** An answer shows pictures by their paths on the computer; one was made long before, and the app is away while it is looked for. */
async function showPictures({ say }: Stage) {
  const home = await connectedPhone();
  const { phone, clock, world, resting, computer } = home;
  const [session = ''] = resting;
  await home.open(session);
  await clock.advance(5000);
  await phone.finish(phone.state().sendPrompt(session, '画图表'));
  await clock.advance(20_000);
  const answer = phone.state().activeSessionRows.findLast((row) => row.kind === 'assistant');
  ok(answer?.text.includes('docs/销量.png'));
  const workspace = directoryOf(phone.state(), session);
  // The path is relative to the session's workspace, so that is handed along with the message that
  // named it.
  const find = (href: string, messageId = answer?.messageId ?? '') =>
    phone.state().loadRegisteredImageReference(session, { messageId, partId: answer?.partId, href, workspace });

  // The lookup takes 4 s and the app leaves after 1 s, so it is under way when the phone goes to
  // the background.
  const ease = world.faults.add({ path: '/messages', delayMs: 4000 });
  const looked = find('docs/销量.png');
  await clock.advance(1000);
  phone.appState.set('background');
  await clock.advance(20_000);
  phone.appState.set('active');
  const found = await phone.finish(looked);
  ease();
  // A failed lookup and one without a result both end as undefined here, and the check below stops
  // at either.
  const image = found?.status === 'fulfilled' ? found.value : undefined;
  ok(image?.name === 'docs/销量.png');
  say(`found although the app was away for 20 s: ${image.path}`);
  // A missing picture is an ordinary answer without a value, not a rejection.
  deepEqual(await phone.finish(find('docs/明年.png')), { status: 'fulfilled', value: undefined });
  say('what nobody has drawn is not there');
  await clock.advance(10_000);

  // The address points at the computer's own origin, so the picture can be shown without being
  // saved. The file fetched next is a second way to it, and its bytes are read in full and hashed
  // against what the lookup promised.
  const address = await phone.finish(phone.state().assetAddress(image.assetId, image.mime));
  ok(address?.status === 'fulfilled' && address.value.startsWith(computer.home.origin));
  const uri = await phone.finish(phone.state().assetFile(image.assetId));
  ok(uri?.status === 'fulfilled');
  const { largeFiles } = phone.deps.platform;
  const bytes = await largeFiles.read(uri.value, 0, image.size);
  equal(sha256Hex(bytes), image.sha256);
  say(`shown from the computer itself; saved whole: ${bytes.length} bytes`);
  phone.host.dispose();
}

export const scenario: Scenario = {
  about: 'sends a large document over a line that is cut, and finds the pictures that an answer names by their paths',
  async run(stage) {
    await sendLargeDocument(stage);
    await leaveMeanwhile(stage);
    await showPictures(stage);
  },
};
