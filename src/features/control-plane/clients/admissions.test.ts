import { expect, it } from 'vitest';
import { HOUR, MINUTE } from '../../../../lib/clock';
import type { World } from '../../../../sandbox/world';
import { connectedPhone, startPhone } from '../../../../tests/whole-phone';

type Home = Awaited<ReturnType<typeof connectedPhone>>;

const away = (world: World) => void world.faults.add({ door: 'lan', lose: 'request' });
const throughCloud = (world: World) => {
  away(world);
  world.computer('pc-studio').direct.available = false;
};
const keysRunOut = async ({ clock, world, computer }: Home) => {
  await clock.advance(2 * MINUTE);
  world.account.tokens.expireAccess();
  computer.engine.revokeTickets();
};
/** The phone has had an answer shortly before. */
const loginEnds = async ({ clock, phone }: Home) => {
  await clock.advance(2 * HOUR - clock.monotonic() - 10_000);
  await phone.answer(phone.state().listWorkspaceDirectories('/Users/xiaohe'));
  await clock.advance(20_000);
};
/** The same, with the app begun anew in between: the new one has not signed in itself. */
const loginEndsAfterRestart = async (home: Home) => {
  await home.clock.advance(2 * HOUR - home.clock.monotonic() - 10_000);
  home.phone.host.dispose();
  home.phone = startPhone(home.world, home.clock, home.kept);
  await home.clock.advance(20_000);
};
const loginEndsOnSlowLine = async (home: Home) => {
  await loginEnds(home);
  home.world.faults.add({ delayMs: 1500 });
};
const rename = ({ phone, resting }: Home) => phone.state().renameSession(resting[0] ?? '', 'Morning');
const tellSealed = ({ phone }: Home) => phone.services().computer.sealedWrite((calls) => calls.setPowerMode('awake'), undefined);
/** Sound takes no channel. */
const speak = ({ phone }: Home) => phone.services().computer.send((calls) => calls.asr(new Uint8Array(3), 'audio/mp4'));

it.each<[what: string, road: string, surround: (world: World) => void, pause: (home: Home) => Promise<void>, act: (home: Home) => unknown]>(
  [
    ['a new name at home, after hours', 'lan-direct', () => undefined, keysRunOut, rename],
    ['a new name through the cloud, after hours', 'tunnel', throughCloud, keysRunOut, rename],
    ['a new name, as the login ends', 'tunnel', throughCloud, loginEnds, rename],
    ['a new name on a slow line, as the login ends', 'tunnel', throughCloud, loginEndsOnSlowLine, rename],
    ['a new name, as the login ends just after a new start', 'tunnel', throughCloud, loginEndsAfterRestart, rename],
    ['what only two may read, after hours', 'lan-direct', () => undefined, keysRunOut, tellSealed],
    ['speech, after hours on a channel', 'webrtc', away, keysRunOut, speak],
  ],
)('gets through at the first try, and once: %s', async (_, road, surround, pause, act) => {
  const home = await connectedPhone({ prepare: surround });
  await pause(home);
  const { phone, world } = home;
  expect(phone.state().transportMode).toBe(road);
  world.log.clear();
  await phone.answer(Promise.resolve(act(home)));
  const writes = world.log
    .find({ path: /\/(sessions|power-mode|asr)/ })
    .filter(({ door, method }) => door !== 'server' && method !== 'GET');
  expect(writes.map(({ status }) => status === 200 || status === 204)).toEqual([true]);
  phone.host.dispose();
});
