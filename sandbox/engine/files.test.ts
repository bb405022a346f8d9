/*
 * Takes one engine through the life of attachments, from upload to loss. One phone sits on the
 * local network and uploads in chunks, the other goes through the cloud address and leaves a
 * staged file; a single prompt then carries both, together with an inline data URL. The steps
 * build on each other: the completed upload's reply is what the prompt sends, its id is what the
 * signed address is asked for, and after the restart the same reply must be refused. Time passes
 * only where the test advances the clock.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { digestOf } from '../digest';
import { pickUpPhone } from '../hand-phone';
import { troubles } from '../wire/troubles';
import { createWorld } from '../world';

/**
 * The first 251 bytes equal their own offsets, so a range reply can be read at sight: bytes 10 to
 * 19 are the numbers 10 to 19.
 */
const photo = new Uint8Array(3000).map((_, at) => at % 251);
const id = digestOf(photo);
const code = (name: string) => ({ error: { code: name } });

it('keeps a file by whatever way it comes, and shows it in the message that it was sent with', async () => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(5), chores: 0 });
  let near = await pickUpPhone(world, 'pc-studio', 'lan');
  const far = await pickUpPhone(world, 'pc-studio');
  const { engine } = world.computer('pc-studio');
  const session = engine.sessions.all().find(({ busy }) => !busy)?.id ?? '';
  const send = (...attachments: readonly object[]) => near.ask('POST', `/agent/sessions/${session}/prompt`, { text: '看看', attachments });

  const { value: begun } = await near.ask('POST', '/agent/asset/upload/init', { name: '白板.png', mime: 'image/png', size: photo.length });
  const { uploadId } = begun as { readonly uploadId: string };
  const chunk = (offset: number, end: number) =>
    near.ask('POST', `/agent/asset/upload/chunk?uploadId=${uploadId}&offset=${offset}`, photo.subarray(offset, end));
  expect(await chunk(0, 2000)).toMatchObject({ value: { received: 2000 } });
  expect(await near.ask('GET', `/agent/asset/${uploadId}`)).toMatchObject({ value: { size: 3000, received: 2000 } });
  // Only 2000 of the 3000 announced bytes are there, so completing has to fail and leave the
  // upload open for the second chunk.
  expect(await near.ask('POST', '/agent/asset/upload/complete', { uploadId })).toMatchObject({ status: 409 });
  await chunk(2000, 3000);
  const { value: sent } = await near.ask('POST', '/agent/asset/upload/complete', { uploadId });
  // Two characters of three UTF-8 bytes each make the size of 6 that the message shows below.
  const { value: left } = await far.ask('POST', '/api/v1/mobile/devices/pc-studio/staging', new TextEncoder().encode('账单'));
  expect(await far.ask('POST', '/api/v1/mobile/devices/pc-studio/staging', new Uint8Array(200_001))).toMatchObject({ status: 413 });

  await send(
    sent as object,
    { stagingRef: `s5:${(left as { readonly stagingId: string }).stagingId}` },
    { mime: 'image/png', url: `data:image/png;base64,${Buffer.from(photo).toString('base64')}` },
  );
  // The inline copy has the same bytes as the upload, so both parts must carry the same id; only
  // the uploaded one has a name.
  const image = { mime: 'image/png', size: 3000, sha256: id, assetId: id, url: `/agent/asset/${id}` };
  await clock.advance(60_000);
  expect(engine.sessions.get(session)?.items.findLast(({ message }) => message.role === 'user')?.message.parts).toMatchObject([
    { text: '看看' },
    { kind: 'image', image: { ...image, name: '白板.png' } },
    { kind: 'attachment', attachment: { name: '附件', size: 6, assetId: digestOf('账单') } },
    { kind: 'image', image },
  ]);

  const { value: address } = await near.ask('POST', '/agent/asset/url', { assetId: id });
  const url = world.computer('pc-studio').home.origin + (address as { readonly url: string }).url;
  // Twelve bytes are enough to tell a range from a whole file, which starts at 0 and goes on past
  // the ten bytes asked for.
  const read = async () => {
    const reply = await world.http.request({ method: 'GET', url, headers: { range: 'bytes=10-19' } });
    return [reply.status, [...(await reply.bytes())].slice(0, 12)];
  };
  expect(await read()).toEqual([206, [10, 11, 12, 13, 14, 15, 16, 17, 18, 19]]);
  // The answers also show that a trouble is used up by one read: the whole file comes once, then
  // ranges again. In the damaged one, byte 15 arrives as 14.
  for (const [trouble, answer] of [
    [troubles.wholeFile(), [200, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11]]],
    [troubles.damageFile(), [206, [10, 11, 12, 13, 14, 14, 16, 17, 18, 19]]],
    [troubles.refuseFile(), [403, expect.anything()]],
  ] as const) {
    world.faults.add(trouble);
    expect(await read()).toEqual(answer);
  }

  // The phone connects anew after the restart, but `sent` is still the old reply, so the 404 comes
  // from the engine having forgotten the file.
  engine.restart({ forgets: true });
  near = await pickUpPhone(world, 'pc-studio', 'lan');
  expect(await send(sent as object)).toEqual({ status: 404, value: code('staging.not_found') });
  expect(await near.ask('GET', `/agent/asset/${uploadId}`)).toMatchObject({ status: 404, value: code('asset.not_found') });
  expect(await near.ask('POST', '/agent/asset/url', { assetId: 'gone' })).toMatchObject({ status: 404, value: code('asset.not_found') });

  // On a thin line it can be cut off half-way.
  world.faults.add({ bytesPerSecond: 1000 });
  // The catch is attached at once, so the failure becomes a value to inspect. At 1000 bytes a
  // second the 3000 bytes need about three seconds, and the line breaks after two.
  const lost = near.ask('POST', '/agent/asset/upload/init', photo).catch((error: unknown) => error);
  await clock.advance(2000);
  world.lines.break();
  expect(await lost).toBeInstanceOf(TypeError);
});
