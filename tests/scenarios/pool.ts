/*
 * Drives a simulated phone, computer and cloud through four stories about files that travel by the
 * paid pool, and compares the bills with what should have been paid. Each story builds its own
 * home, acts as the user would, moves the clock by hand so that waiting work can go on, and then
 * reads rows, bills or the request log. The world holds the faults, the log and the money and
 * outlives a phone: a killed app is disposed, and a new one starts on the same world, clock and
 * kept data. A fault has to be in place before the step that it should hit.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { createSeededRandom } from '../../lib/random';
import { sha256Hex } from '../../lib/sha256';
import type { HeavyRow } from '../../src/features/heavy-pool/pool';
import { openComposer } from '../composer';
import { sampleBytes } from '../sample-bytes';
import { connectedPhone, startPhone, type WholePhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

const MB = 1_048_576;

type Home = Awaited<ReturnType<typeof connectedPhone>>;

/** The computer cannot be reached but through the cloud. */
const leaveHome = async ({ computer, clock, world }: Home) => {
  // The local way is shut for new requests first and then cut, and the lines are broken last, so
  // that the phone has to connect anew when only the cloud is left. The 20 s give it time for
  // that.
  world.faults.add({ door: 'lan', lose: 'request' });
  computer.direct.available = false;
  computer.direct.cut();
  world.lines.break();
  await clock.advance(20_000);
};

/**
 * A listing that fails looks the same as an empty one here, so callers check for the row that they
 * expect.
 */
const rowsOf = async (phone: WholePhone): Promise<readonly HeavyRow[]> => {
  const list = await phone.finish(phone.state().listHeavyUploads());
  return list?.status === 'fulfilled' ? list.value.rows : [];
};
const billsOf = ({ world }: Home) => world.heavyPool.money.bills(204_811);

/** 3 MB are agreed to and on their way; the app is killed at half and goes on by itself. */
async function uploadDocument({ say }: Stage) {
  const home = await connectedPhone();
  const { phone, clock, world, resting, kept } = home;
  const [session = ''] = resting;
  await home.open(session);
  await leaveHome(home);
  const { picking, taken, told, inBox, quotes, user } = openComposer(phone, session);
  await clock.advance(500);
  taken.push([{ name: '图纸.pdf', mime: 'application/pdf', bytes: sampleBytes(3 * MB) }]);
  // Each part takes 2 s to go up, so the look at the rows after 3 s finds some bytes there and
  // others still to come.
  const ease = world.faults.add({ path: '/parts/', method: 'PUT', delayMs: 2000 });
  await phone.finish(picking.pick('document', false));
  deepEqual([told, inBox(), user.poolOpened, quotes.length], [[], [], 1, 1]);
  await clock.advance(3000);
  const [row] = await rowsOf(phone);
  ok(row?.upload?.status === 'running' && row.upload.uploadedBytes > 0 && row.upload.uploadedBytes < row.size);
  say(`${quotes[0]}: agreed, ${row.upload.uploadedBytes} of ${row.size} bytes are there`);

  phone.host.dispose();
  world.lines.break();
  const next = startPhone(world, clock, kept);
  await clock.advance(30_000);
  ease();
  await clock.advance(20_000);
  const [done, ...more] = await rowsOf(next);
  deepEqual([done?.state, done?.upload, more], ['complete', null, []]);
  equal(billsOf(home).length, 1);
  // One request for part 0 in both lives of the app together: what had arrived before the kill is
  // not sent again.
  equal(world.log.find({ path: '/parts/0?' }).length, 1);
  say('killed at half: the next start carries on with the second part, and there is one order');
  next.host.dispose();
}

/** A small document was attached at home. On the way its prompt takes it along, through the pool and through the tunnel. */
async function sendDocument({ say }: Stage) {
  const home = await connectedPhone();
  const { phone, clock, world, resting } = home;
  const [session = ''] = resting;
  await home.open(session);
  await leaveHome(home);
  const { editor, attaching, told, quotes, user, send, inBox } = openComposer(phone, session);
  await clock.advance(500);
  const bytes = sampleBytes(150_000);
  const { context } = editor.desk.props();
  ok(context !== null);
  const uri = `${phone.files.cacheDirectory}shared.pdf`;
  phone.files.writeBytes(uri, 0, bytes);
  const localRef = await phone.deps.drafts.retainDraftAttachmentBytes(context.ownerKey, context.key, uri, bytes.length);
  await attaching.attach({ stagingId: '', name: '合同.pdf', mime: 'application/pdf', size: bytes.length, kind: 'file', localRef }, context);
  editor.write('看合同', 3);

  user.agrees = false;
  await phone.finish(send());
  deepEqual([told, inBox(), billsOf(home).length], [[], ['合同.pdf 待上传'], 0]);
  say('declined: the draft keeps it, nobody pays');
  user.agrees = true;
  // Only the first reply is lost, so the next send repeats something that the computer may have
  // taken already. The single bill of 150,000 bytes below shows that both tries count as one.
  world.faults.add({ path: '/heavy-attachment', lose: 'reply', times: 1 });
  await phone.finish(send());
  say(`the computer's word is lost: "${told.at(-1)}"`);
  await phone.finish(send());
  await clock.advance(3000);
  deepEqual(inBox(), []);
  const parts = phone.state().activeSessionRows.findLast((row) => row.kind === 'user')?.parts ?? [];
  equal(parts.find((part) => part.type === 'file')?.file.assetId, sha256Hex(bytes));
  deepEqual(
    billsOf(home).map(({ actualBytes }) => actualBytes),
    [150_000],
  );
  say(`sent again: the prompt arrives with it, and it is paid once (asked ${quotes.length} times)`);

  const words: string[] = [];
  const original = { assetId: sha256Hex(bytes), mime: 'application/pdf', size: bytes.length };
  // Here confirm refuses, so an opening that needed consent to a price would not succeed. Two
  // openings add one bill and one call of onFree: the second costs nothing more.
  const options = { signal: new AbortController().signal, confirm: () => Promise.resolve(false), onFree: () => void words.push('free') };
  for (const _time of [1, 2]) {
    const opened = await phone.finish(phone.state().openOriginal(original, options));
    ok(opened?.status === 'fulfilled');
    deepEqual(await phone.deps.platform.largeFiles.read(opened.value, 0, bytes.length), bytes);
  }
  deepEqual([words, billsOf(home).length], [['free'], 2]);
  say('asked for again from the history it comes back through the pool, once, within the trial allowance');
  phone.host.dispose();
}

/** The computer makes a film of a video. It is played, looked back in and shared: each byte is paid once. */
async function playResult({ say }: Stage) {
  const home = await connectedPhone();
  const { phone, clock, world } = home;
  const bytes = sampleBytes(5 * MB + 17);
  const uri = `${phone.files.cacheDirectory}film`;
  phone.files.writeBytes(uri, 0, bytes);
  await phone.finish(phone.state().startPickedHeavyUpload({ uri, name: '灯笼.mp4', mime: 'video/mp4', size: bytes.length }));
  await clock.advance(20_000);
  const film = (await rowsOf(phone)).find(({ parentId }) => parentId !== undefined);
  ok(film !== undefined);
  const opened = await phone.finish(phone.state().openHeavyPlayback(film.id));
  ok(opened?.status === 'fulfilled');
  const { origin, close } = opened.value;
  const watch = async (from: number, to: number) => {
    const seen = await phone.finish(phone.sites.fetch(`${origin}/film`, { range: `bytes=${from}-${to}` }));
    equal(seen?.status, 'fulfilled');
  };
  // Bytes 0 to 99,999 lie in the first megabyte and cost all of it, the jump to 4 MB costs the
  // fifth, and the look back at 10 to 5000 adds nothing: 2 MB.
  await watch(0, 99_999);
  await watch(4 * MB, 4 * MB + 100);
  await watch(10, 5000);
  const bill = () => billsOf(home)[0]?.actualBytes;
  equal(bill(), 2 * MB);
  // The answer to one receipt is lost. The bill must still grow by exactly the third megabyte,
  // from 2 MB to 3 MB.
  world.faults.add({ path: '/read/receipt', lose: 'reply', times: 1 });
  await watch(2 * MB, 2 * MB + 1);
  equal(bill(), 3 * MB);
  close();
  await phone.finish(phone.state().shareHeavyPlayback(film.id));
  await phone.finish(phone.state().shareHeavyPlayback(film.id));
  equal(phone.hands.shared.length, 2);
  // Sharing needs the whole film: the two missing megabytes and the last 17 bytes are added to the
  // 3 MB, once for both shares.
  equal(bill(), bytes.length);
  say(`jumped, looked back, shared twice: ${bill()} bytes are paid of ${bytes.length}`);
  phone.host.dispose();
}

const ROUNDS = 200;

/** Whatever is cut off or killed, the account says what the user was told. */
async function cutAndKill({ say }: Stage) {
  const home = await connectedPhone();
  const { clock, world, kept } = home;
  let { phone } = home;
  // The fixed seed gives the same sizes, cuts and kills in each run, so that a failure can be
  // repeated.
  const chance = createSeededRandom(31);
  world.heavyPool.money.purseOf(204_811).paid = 1_000_000_000;
  let promised = 0;
  let kills = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const bytes = sampleBytes(100_000 + Math.floor(chance() * 90_000), round);
    const uri = `${phone.files.documentDirectory}round-${round}`;
    phone.files.writeBytes(uri, 0, bytes);
    const file = { uri, name: `${round}.pdf`, mime: 'application/pdf', size: bytes.length, sha256: sha256Hex(bytes) };
    // Kept outside ask, because the price may be agreed to in a try that is then killed. A later
    // question overwrites it, so a round counts one price however often the user is asked.
    let told = 0;
    const ask = () =>
      phone.services().pool.continueAttachment({
        file,
        reservationId: `lease-${round}`,
        requireInitialConsent: true,
        confirm({ totalMicroYuan }) {
          told = totalMicroYuan;
          return Promise.resolve(true);
        },
      });
    const cut = { path: '/heavy-', lose: chance() < 0.5 ? ('request' as const) : ('reply' as const), chance: 0.3 };
    const ease = world.faults.add(cut);
    // From the ninth try on the cuts and kills are over, and only a fulfilled ask ends the loop;
    // it has no other limit.
    for (let tries = 0; ; tries++) {
      if (tries === 8) ease();
      if (chance() < 0.3 && tries < 8) {
        // This ask is left hanging, and the app is killed 0 to 399 ms into it. Its rejection is
        // swallowed, since an unhandled one would end the Node process.
        void ask().catch(() => undefined);
        await clock.advance(Math.floor(chance() * 400));
        phone.host.dispose();
        phone = startPhone(world, clock, kept);
        await clock.advance(5000);
        kills++;
      } else if ((await phone.finish(ask()))?.status === 'fulfilled') break;
    }
    ease();
    promised += told;
  }
  const bills = billsOf(home);
  equal(bills.length, ROUNDS);
  equal(
    bills.reduce((sum, { chargedMicroYuan }) => sum + chargedMicroYuan, 0),
    promised,
  );
  say(`${ROUNDS} files, ${kills} kills: ${promised} micro-yuan were told, and as many are paid`);
  phone.host.dispose();
}

export const scenario: Scenario = {
  about: 'sends files through the paid pool, plays what comes back, and compares what was told with what is paid',
  async run(stage) {
    await uploadDocument(stage);
    await sendDocument(stage);
    await playResult(stage);
    await cutAndKill(stage);
  },
};
