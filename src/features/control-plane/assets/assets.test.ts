import { expect, it } from 'vitest';
import { sha256Hex } from '../../../../lib/sha256';
import { troubles } from '../../../../sandbox/wire/troubles';
import { connectedPhone, startPhone } from '../../../../tests/whole-phone';

const MB = 1_048_576;
const sample = (length: number) => new Uint8Array(length).map((_, at) => at % 251);

/** At home, or where only a data channel leads to the computer. */
async function arrive(road: 'lan' | 'channel') {
  const { phone, world, clock } = await connectedPhone();
  if (road === 'channel') {
    world.faults.add({ door: 'lan', lose: 'request' });
    world.lines.break();
  }
  await clock.advance(10_000);
  const { largeFiles } = phone.deps.platform;
  return {
    phone,
    world,
    clock,
    assets: phone.services().assets,
    largeFiles,
    async write(bytes: Uint8Array) {
      const uri = `${largeFiles.directory}drafts/report`;
      for (let at = 0; at < bytes.length; at += MB) await largeFiles.write(uri, at, bytes.subarray(at, at + MB));
      return { uri, name: 'report.pdf', mime: 'application/pdf', size: bytes.length, sha256: sha256Hex(bytes) };
    },
    asked: (path: string) => world.log.find({ path }).length,
    /** Another phone of the same user, on which nothing lies yet. */
    async otherPhone() {
      const other = startPhone(world, clock);
      await other.finish(other.state().loginToAccount('13800138001', 'Orvo2027'));
      await other.finish(other.state().connectToDevice('pc-studio'));
      await clock.advance(10_000);
      return { ...other, assets: other.services().assets, largeFiles: other.deps.platform.largeFiles };
    },
  };
}

it.each([
  ['lan', 33 * MB, 2],
  ['channel', 150_000, 5],
] as const)('a file that was cut off on its way over the %s goes on where the computer has it', async (road, size, pieces) => {
  const { phone, assets, write, asked } = await arrive(road);
  const file = await write(sample(size));
  const stop = new AbortController();
  const gone: number[] = [];
  const onSent = (sent: number) => {
    gone.push(sent);
    if (sent > 0) stop.abort();
  };
  const cut = await phone.finish(assets.uploadPicked(file, { signal: stop.signal, onSent }));
  expect([cut?.status, asked('/upload/chunk')]).toEqual(['rejected', 1]);
  const sent = await phone.finish(assets.uploadPicked(file, { onSent }));
  expect(sent).toMatchObject({ status: 'fulfilled', value: { assetId: file.sha256 } });
  expect([asked('/upload/chunk'), gone.at(-1)]).toEqual([pieces, size]);
  // What the computer has needs no second way, unless it has forgotten what it was for.
  await phone.finish(assets.uploadPicked(file));
  expect(asked('/upload/chunk')).toBe(pieces);
  await phone.finish(assets.uploadPicked(file, { forceNewStaging: true }));
  expect(asked('/upload/chunk')).toBe(2 * pieces);
});

it.each([
  ['lan', 9 * MB],
  ['channel', 600_000],
] as const)('a file of the computer comes over the %s once, and goes on where it was cut off', async (road, size) => {
  const { phone, world, clock, assets, write, asked, otherPhone } = await arrive(road);
  const file = await write(sample(size));
  const id = file.sha256;
  await phone.finish(assets.uploadPicked(file));
  const other = await otherPhone();
  const path = road === 'lan' ? '/asset/open/' : `/asset/${id}?`;
  const hurry = world.faults.add({ path, delayMs: 1000 });
  const cut = Promise.allSettled([other.assets.ensureLocal(id), other.assets.ensureLocal(id, 'tea-timer')]);
  await clock.advance(1500);
  world.lines.break();
  world.computer('pc-studio').direct.cut();
  expect(await other.finish(cut)).toMatchObject({ value: [{ status: 'rejected' }, { status: 'rejected' }] });
  hurry();
  await clock.advance(20_000);
  const uri = await other.finish(other.assets.ensureLocal(id));
  // Three parts. The one that was lost on its way never arrived before.
  expect(asked(path)).toBe(3);
  expect(uri?.status === 'fulfilled' && sha256Hex(await other.largeFiles.read(uri.value, 0, size))).toBe(id);
  expect(await other.assets.probeLocal(id)).toBe(size);
  await other.finish(other.assets.ensureLocal(id));
  expect(asked(path)).toBe(3);
});

it('bytes that do not fit their name are loaded anew, and never shown', async () => {
  const { phone, world, assets, write, otherPhone } = await arrive('lan');
  const file = await write(sample(1000));
  await phone.finish(assets.uploadPicked(file));
  const other = await otherPhone();
  world.faults.add(troubles.damageFile());
  expect(await other.finish(other.assets.ensureLocal(file.sha256))).toMatchObject({ status: 'fulfilled' });
  world.faults.add(troubles.damageFile(2));
  const third = await otherPhone();
  expect(await third.finish(third.assets.ensureLocal(file.sha256))).toMatchObject({
    status: 'rejected',
    reason: { code: 'asset_corrupt' },
  });
  expect(await third.finish(third.assets.ensureLocal(file.sha256))).toMatchObject({ status: 'fulfilled' });
});

it.each([
  ['the whole file in place of a part', troubles.wholeFile()],
  [
    'more than the file has',
    { path: '/agent/asset/open/', answer: { status: 206, headers: { 'content-range': 'bytes 0-9/5' }, body: '0123456789' } },
  ],
])('a computer that answers %s is not asked for ever', async (_, trouble) => {
  const { phone, world, assets, write, otherPhone } = await arrive('lan');
  const file = await write(sample(5 * MB));
  await phone.finish(assets.uploadPicked(file));
  const other = await otherPhone();
  world.faults.add(trouble);
  expect(await other.finish(other.assets.ensureLocal(file.sha256))).toMatchObject({
    status: 'rejected',
    reason: { code: 'asset_truncated' },
  });
});
