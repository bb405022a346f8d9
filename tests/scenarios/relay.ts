/*
 * Exercises a phone whose computer can be reached through a relay only: uploads, downloads and the
 * line to the link service. Each scenario calls behindRelay for a world of its own, signed in,
 * connected and with an idle session open, because allowance, bills and grants are counted from
 * there. Files travel over the relay while its allowance lasts and the channel answers; otherwise
 * the paid pool can take over, which shows as a bill. Faults on the channel decide which messages
 * get through, and the manual clock decides when grants run out. What the phone keeps lives
 * outside it, so one scenario can end it and start it again.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { sha256Hex } from '../../lib/sha256';
import { createWorld, type World } from '../../sandbox/world';
import { openComposer } from '../composer';
import { sampleBytes } from '../sample-bytes';
import { newPhone, startPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

/** A phone that reaches its computer through a relay only. `named`: its build knows a link service. */
async function behindRelay(named = true) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(3), chores: 0 });
  const computer = world.computer('pc-studio');
  computer.terrain.route = 'relay';
  // Together with the route above, this leaves the relay as the only way to the computer: nothing
  // gets through on the home network.
  world.faults.add({ door: 'lan', lose: 'request' });
  // Only the first match is replaced, so http becomes ws and https becomes wss.
  const linkUrl = `${world.settings.accountBaseUrl.replace('http', 'ws')}/link/v1/control/ws`;
  const place: World = named ? { ...world, linkSockets: world.linkLines.sockets, linkSettings: { linkControl: '1', linkUrl } } : world;
  // What a phone keeps is created once and handed to every start, so a second start() is the same
  // phone opened again and not a new one.
  const kept = newPhone();
  const start = () => startPhone(place, clock, kept);
  const phone = start();
  await phone.finish(phone.state().loginToAccount('13800138001', 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice('pc-studio'));
  await clock.advance(20_000);
  // The checks on allowance and bills would mean nothing on another route, so the setup fails here
  // if the relay is not in use.
  equal(phone.state().rtcRoute, 'relay');
  const session = computer.engine.sessions.all().find(({ busy }) => !busy)?.id ?? '';
  await phone.finish(phone.state().setActiveSession(session));
  await phone.finish(phone.state().refreshConversation(session));
  return { clock, world, computer, phone, start, session };
}
const linkCalls = ({ log }: World) => log.find({ path: '/link/v1/' }).filter(({ path }) => !path.includes('telemetry'));

/** 1.5 MB go over the relay; the next 1.5 MB are dropped after three pieces and go on through the pool. */
async function sendOverRelay({ say }: Stage) {
  const { clock, world, phone, session } = await behindRelay();
  const { picking, editor, taken, told, inBox, quotes, isPaid, send } = openComposer(phone, session);
  await clock.advance(500);
  const { manners } = world.account.relay;
  const before = manners.left;
  taken.push([{ name: '一.pdf', mime: 'application/pdf', bytes: sampleBytes(1_500_000) }]);
  await phone.finish(picking.pick('document', false));
  // The allowance falls by exactly the size of the file, and nothing is paid.
  deepEqual([told, inBox(), before - manners.left, isPaid()], [[], ['一.pdf'], 1_500_000, false]);
  say(`1.5 MB go over the relay: ${manners.left} bytes are left today`);

  // This fault would swallow every attachment message. The one added next goes first for four
  // messages, and once it is used up the silence begins.
  const stop = world.faults.add({ door: 'channel', path: '/relay-attachment', silent: true });
  // The beginning and three pieces still pass.
  world.faults.add({ door: 'channel', path: '/relay-attachment', silent: false, times: 4 });
  taken.push([{ name: '二.pdf', mime: 'application/pdf', bytes: sampleBytes(1_600_000, 9) }]);
  await phone.finish(picking.pick('document', false));
  stop();
  // The difference is still that of the first file alone: what the second had taken is back,
  // although a part of it had gone over. It is paid for through the pool instead.
  deepEqual([told, inBox(), before - manners.left, isPaid()], [[], ['一.pdf', '二.pdf'], 1_500_000, true]);
  equal(world.heavyPool.money.bills(204_811).length, 1);
  say(`the line breaks: the allowance is given back, then the pool carries on (asked ${quotes.length} times)`);
  // What is there already needs no allowance any more.
  manners.left = 0;
  // With no allowance left, sending can succeed only if files that have already arrived are not
  // charged again.
  await clock.advance(60_000);
  editor.write('看', 1);
  await phone.finish(send());
  await clock.advance(3000);
  // An empty box means that both files left with the message.
  deepEqual([told, inBox()], [[], []]);
  phone.host.dispose();
}

/** The computer's program starts anew between the upload and the send, which is made on the relay or at home. */
async function forgetMeanwhile({ say }: Stage) {
  for (const isAtHome of [false, true]) {
    const { clock, world, computer, phone, session } = await behindRelay();
    const { picking, editor, taken, told, inBox, send } = openComposer(phone, session);
    await clock.advance(500);
    taken.push([{ name: '一.pdf', mime: 'application/pdf', bytes: sampleBytes(900_000) }]);
    await phone.finish(picking.pick('document', false));
    // The computer loses the uploaded file here while the phone still shows it as ready to send,
    // so sending has to notice and upload it again.
    computer.engine.restart({ forgets: true });
    // Lifting the fault and changing the route do not move a channel that is already open. It is
    // cut so that the next one can be direct.
    if (isAtHome) {
      world.faults.clear();
      computer.terrain.route = 'direct';
      computer.direct.cut();
    }
    await clock.advance(40_000);
    editor.write('看', 1);
    await phone.finish(send());
    await clock.advance(10_000);
    const parts = phone.state().activeSessionRows.findLast((row) => row.kind === 'user')?.parts ?? [];
    // A file's id is the SHA-256 of its bytes, so this proves that the message carries the same
    // content and not just a file of that name.
    deepEqual(
      [told, inBox(), parts.map((part) => (part.type === 'file' ? part.file.assetId : part.type))],
      [[], [], ['text', sha256Hex(sampleBytes(900_000))]],
    );
    equal(world.heavyPool.money.bills(204_811).length, 0);
    phone.host.dispose();
  }
  say('a computer that has forgotten a file gets it once more, over the relay or at home, and nobody pays');
}

/** A grant lasts ten minutes; the upload begins before it is renewed and ends afterwards. */
async function renewMeanwhile({ say }: Stage) {
  const { clock, world, phone, session } = await behindRelay();
  const { picking, taken, told, inBox } = openComposer(phone, session);
  const grants = () => world.log.find({ path: /grant/ }).length;
  const first = grants();
  // Waiting for a renewal gives a known starting point, exact to one second, from which the next
  // one can be timed.
  while (grants() === first) await clock.advance(1000);
  // Grants last 600 s and are renewed 30 s early, so the next renewal is due after about 570 s.
  // The upload starts some 5 s before it, and the delay of 2 s for each message carries it across.
  await clock.advance(565_000);
  const before = grants();
  world.faults.add({ door: 'channel', path: '/relay-attachment', delayMs: 2000 });
  taken.push([{ name: '一.pdf', mime: 'application/pdf', bytes: sampleBytes(1_500_000) }]);
  await phone.finish(picking.pick('document', false));
  deepEqual([told, inBox(), grants() - before, world.heavyPool.money.bills(204_811).length], [[], ['一.pdf'], 1, 0]);
  say('an upload goes on while its grant is renewed');
  phone.host.dispose();
}

/** Two originals of 1 MB, opened right one after the other. */
async function openOriginals({ say }: Stage) {
  const { world, computer, phone, session, clock, start } = await behindRelay();
  // The second argument makes the contents differ. With equal bytes both files would have the same
  // id and would be one original.
  const files = [sampleBytes(1_000_000, 1), sampleBytes(1_000_000, 2)];
  const { picking, editor, taken, send } = openComposer(phone, session);
  await clock.advance(500);
  for (const bytes of files) {
    taken.push([{ name: '原件.pdf', mime: 'application/pdf', bytes }]);
    await phone.finish(picking.pick('document', false));
  }
  editor.write('收好', 2);
  await phone.finish(send());
  await clock.advance(3000);
  // Every question about paying is answered with no, so these originals cannot arrive by way of a
  // bill.
  const options = { signal: new AbortController().signal, confirm: () => Promise.resolve(false) };
  // Both are requested before either has arrived, so they share the channel and the allowance.
  const opened = await phone.finish(
    Promise.all(
      files.map((bytes) => phone.state().openOriginal({ assetId: sha256Hex(bytes), mime: 'application/pdf', size: bytes.length }, options)),
    ),
  );
  ok(opened?.status === 'fulfilled', String(opened?.status === 'rejected' && opened.reason));
  deepEqual([world.heavyPool.money.bills(204_811).length, phone.hands.told.length], [0, 0]);
  say('two originals opened at once: both arrive over the relay, the pool is not asked');

  // Uploads a file and sends it, so that the computer holds an original the phone can ask for
  // afterwards.
  const sendOne = async (name: string, bytes: Uint8Array) => {
    taken.push([{ name, mime: 'application/pdf', bytes }]);
    await phone.finish(picking.pick('document', false));
    editor.write('还有', 2);
    await phone.finish(send());
    await clock.advance(3000);
  };
  // All 16 pieces arrive, and the computer never hears so.
  const unheard = sampleBytes(1_000_000, 4);
  await sendOne('第四.pdf', unheard);
  // The 16 messages that are let through next are used up by the pieces, so the phone's receipt
  // after them is lost.
  const mute = world.faults.add({ door: 'channel', path: '/relay-attachment/download', silent: true });
  world.faults.add({ door: 'channel', path: '/relay-attachment/download', silent: false, times: 16 });
  const here = await phone.finish(
    phone.state().openOriginal({ assetId: sha256Hex(unheard), mime: 'application/pdf', size: unheard.length }, options),
  );
  mute();
  ok(here?.status === 'fulfilled', String(here?.status === 'rejected' && here.reason));
  deepEqual([world.heavyPool.money.bills(204_811).length, phone.hands.told.length], [0, 0]);
  say('one that has arrived opens although the computer has not heard so: nobody is asked to pay for it');
  const receipts = () => world.log.find({ path: '/relay-attachment/download', body: '"receipt"' }).length;
  const before = receipts();
  // Cutting the channel forces a new one, and the receipt that is still owed has to go out there
  // exactly once. The user has already seen the file open, so no notice follows.
  computer.direct.cut();
  await clock.advance(20_000);
  deepEqual([receipts() - before, phone.hands.told.length], [1, 0]);
  say('the computer hears so on the next channel, and the user is not told again');

  const late = sampleBytes(1_000_000, 5);
  await sendOne('第五.pdf', late);
  const slow = world.faults.add({ door: 'channel', path: '/relay-attachment/download', delayMs: 50 });
  const leaving = new AbortController();
  const original = { assetId: sha256Hex(late), mime: 'application/pdf', size: late.length };
  // Leaving makes this promise fail, and that failure is expected. Without the catch it would
  // surface as an unhandled rejection.
  void phone
    .state()
    .openOriginal(original, { ...options, signal: leaving.signal })
    .catch(() => undefined);
  await clock.advance(300);
  // At 300 ms the pieces are still on their way. The abort ends the caller's wait and not the
  // download, which goes on and ends in a notice.
  leaving.abort();
  await clock.advance(3000);
  slow();
  deepEqual(
    phone.hands.told.map(({ message }) => message),
    ['第五.pdf'],
  );
  say('whoever has left before it was here is told when it is');

  // All 16 pieces arrive, and what the phone says of it does not.
  const bytes = sampleBytes(1_000_000, 3);
  await sendOne('第三.pdf', bytes);
  const silence = world.faults.add({ door: 'channel', path: '/relay-attachment/download', silent: true });
  world.faults.add({ door: 'channel', path: '/relay-attachment/download', silent: false, times: 16 });
  void phone
    .state()
    .openOriginal({ assetId: sha256Hex(bytes), mime: 'application/pdf', size: bytes.length }, options)
    .catch(() => undefined);
  await clock.advance(3000);
  // The phone is ended before the silence is lifted. The other way round, the receipt could still
  // get out and there would be nothing left to confirm.
  phone.host.dispose();
  silence();
  const next = start();
  await clock.advance(30_000);
  // Going to the background and coming back gives the phone another occasion to report the file.
  // The list must still hold a single notice.
  next.appState.set('background');
  await clock.advance(60_000);
  next.appState.set('active');
  await clock.advance(30_000);
  deepEqual(
    next.hands.told.map(({ message }) => message),
    ['第三.pdf'],
  );
  say('killed between "saved" and "confirmed": the next channel confirms it, and its user is told once');
  next.host.dispose();
}

/** The line renews its grant, is revoked, and stays quiet until the next login. */
async function holdLine({ say }: Stage) {
  const { clock, world, phone } = await behindRelay();
  const { linkLines } = world;
  let before = linkLines.counted.opened;
  // Gives the lines opened since the last call and moves the mark, so each check below counts its
  // own stretch only.
  const opened = () => {
    const count = linkLines.counted.opened - before;
    before += count;
    return count;
  };
  await clock.advance(1_200_000);
  // With a renewal about every 570 s, two fall into 1200 s and a third would come too late.
  equal(opened(), 2);
  say('20 minutes: the grant of 10 minutes was renewed twice, half a minute early');
  linkLines.end('revoked');
  await clock.advance(600_000);
  const { selectedDeviceId, deviceSelectionState, connectionState, availableDevices } = phone.state();
  // A revoked line is not opened again, not even once in ten minutes. The computer is deselected
  // too, while the list to choose from stays filled.
  deepEqual([opened(), selectedDeviceId, deviceSelectionState, connectionState], [0, null, 'required', 'needs-setup']);
  ok(availableDevices.length > 0);
  say('revoked: the user is asked to choose a computer, and the line stays quiet');
  await phone.finish(phone.state().logoutAccount());
  await phone.finish(phone.state().loginToAccount('13800138001', 'Orvo2027'));
  await clock.advance(5000);
  ok(opened() > 0);
  say('signed in again: there it is');

  const refusal = world.faults.add({ path: '/link-binding/grant', instead: { status: 401, body: '{}' } });
  const asked = world.log.find({ path: '/link-binding/grant' }).length;
  // The line ends without being revoked, so the phone tries to get a new grant and is refused each
  // time.
  linkLines.end('');
  await clock.advance(600_000);
  refusal();
  const tries = world.log.find({ path: '/link-binding/grant' }).length - asked;
  // Fewer than 60 tries in 600 s means more than 10 s between them on average; a phone that kept
  // asking at a fixed short pace would fail here.
  ok(tries < 60, `${tries} tries`);
  say(`a grant that is refused for ten minutes is asked for ${tries} times`);
  phone.host.dispose();

  const unnamed = await behindRelay(false);
  await unnamed.clock.advance(600_000);
  deepEqual([linkCalls(unnamed.world).length, unnamed.world.linkLines.counted.opened], [0, 0]);
  say('a build that names no link service asks it nothing');
  const bytes = sampleBytes(1_000_000, 5);
  // The file is placed with the computer directly, so no upload takes part in the counts.
  unnamed.computer.engine.assets.keep({ bytes, name: '旧.pdf', mime: 'application/pdf' });
  const original = { assetId: sha256Hex(bytes), mime: 'application/pdf', size: bytes.length };
  // Here the question about paying is answered with yes, and the one bill below is the result.
  const options = { signal: new AbortController().signal, confirm: () => Promise.resolve(true) };
  await unnamed.phone.answer(unnamed.phone.state().openOriginal(original, options));
  deepEqual([linkCalls(unnamed.world).length, unnamed.world.heavyPool.money.bills(204_811).length], [0, 1]);
  say('there an original comes through the pool');
  unnamed.phone.host.dispose();
}

/** A lost channel is opened again, and its offers go over the line, unless that says that it carries none now. */
async function offerOverLine({ say }: Stage) {
  const { clock, world, phone, computer } = await behindRelay();
  const { linkLines, log } = world;
  world.account.lines.useLink = true;
  // Cuts the channel, waits for it to return and gives the offers made meanwhile by each road. It
  // works with differences, because both counters run on from the setup.
  const openAgain = async () => {
    const [overCloud, overLine] = [log.find({ path: '/rtc/offer' }).length, linkLines.counted.signals];
    computer.direct.cut();
    await clock.advance(10_000);
    equal(phone.state().transportMode, 'webrtc');
    return { overCloud: log.find({ path: '/rtc/offer' }).length - overCloud, overLine: linkLines.counted.signals - overLine };
  };
  const first = await openAgain();
  // A reconnection may take several signals, so only their road is checked and not their number.
  ok(first.overLine > 0 && first.overCloud === 0, JSON.stringify(first));
  // The line stays open but says that it carries no offers for now. The phone has to remember that
  // for the next lost channel and go through the cloud server.
  linkLines.tell({ type: 'degraded' });
  await clock.advance(100);
  const second = await openAgain();
  ok(second.overLine === 0 && second.overCloud > 0, JSON.stringify(second));
  say('a lost channel comes back over the line, and through the cloud server while the line carries no offers');
  phone.host.dispose();
}

export const scenario: Scenario = {
  about: 'sends and opens files against the relay’s allowance, and holds the line to the link service',
  // The scenarios run one after another and share nothing, since each builds its own world. That
  // is why bills can be compared with fixed numbers.
  async run(stage) {
    await sendOverRelay(stage);
    await forgetMeanwhile(stage);
    await renewMeanwhile(stage);
    await openOriginals(stage);
    await holdLine(stage);
    await offerOverLine(stage);
  },
};
