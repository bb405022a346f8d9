import { expect, it } from 'vitest';
import { fieldsOf } from '../../../lib/json';
import { withPerson } from '../../../sandbox/people/post';
import { mara, xiaohe, zhou } from '../../../sandbox/people/who';
import type { FaultRule } from '../../../sandbox/wire/faults';
import { connectedPhone, startPhone, type WholePhone } from '../../../tests/whole-phone';
import { createStorageProcess, type StorageFault } from '../../platform/storage-faults';

const finish = '/client/finish';
const letters = '/agent/frends/command';

interface Case {
  /** Ends the app when it keeps something of the grant for the second time: by then the computer has been asked. */
  readonly end?: StorageFault;
  readonly faults?: readonly FaultRule[];
  readonly password?: string;
}

async function grant({ end, faults = [], password = 'Orvo2027' }: Case) {
  const { world, clock, kept } = await connectedPhone();
  let writes = 0;
  const process = createStorageProcess(({ kind, key }) =>
    kind === 'change' && key.includes('share-grants') && ++writes === 2 ? end : undefined,
  );
  const phone = startPhone(world, clock, kept, process);
  await clock.advance(5000);
  const ask = { peer: String(mara), duration: 'month', locale: 'zh-CN', reception: { capability: 'agent.session' } };
  const { id } = fieldsOf(await phone.answer(phone.state().askBridge('chat/share/client/begin', ask)));
  for (const fault of faults) world.faults.add(fault);
  const share = { id: String(id), person: String(mara), phone: '13800138001', password, request: 'req-7' };
  const opening = phone
    .state()
    .openComputer(share)
    .catch(() => null);
  await clock.advance(1000);
  const stateOf = ({ state }: WholePhone) => state().grantStates().get('req-7');
  const heard = () =>
    world.society.post.messages(mara, withPerson(xiaohe), {}).items.filter(({ text }) => text?.includes('"req-7"')).length;
  return { world, clock, kept, phone, opening, stateOf, heard };
}

it.each([
  ['before it knows', 'end-before'],
  ['before the friend has heard', 'end-after'],
] as const)('tells a friend that a computer is theirs after the app has ended %s', async (_when, end) => {
  const { world, clock, kept, stateOf, heard } = await grant({ end, faults: [{ path: finish, lose: 'reply' }] });
  expect([world.society.ties.openTo(mara).length, heard()]).toEqual([1, 0]);
  const grants = () => [...kept.saved].flatMap(([key, value]) => (key.includes('share-grants') ? [value] : []));
  expect(grants().join()).toMatch(/^(?!.*(Orvo2027|13800138001|工作电脑)).*"req-7"/);
  const line = world.faults.add({ path: letters, lose: 'request' });
  const next = startPhone(world, clock, kept);
  await clock.advance(12_000);
  expect([stateOf(next), heard()]).toEqual(['granted', 0]);
  line();
  await clock.advance(20_000);
  expect([stateOf(next), heard()]).toEqual(['heard', 1]);
  expect(grants()).toEqual([]);
});

it.each([
  ['refuses', { password: 'wrong' }],
  ['was never asked', { faults: [{ path: finish, lose: 'request' }] }],
] as const)('has the request answered anew when the computer %s', async (_why, how) => {
  const { clock, opening, stateOf, phone, heard } = await grant(how);
  await clock.advance(20_000);
  expect([await opening, stateOf(phone), heard()]).toEqual([null, undefined, 0]);
});

it('takes no computer that was opened to somebody else for theirs', async () => {
  const { phone, world, clock, stateOf, heard } = await grant({
    faults: [{ path: finish, delayMs: 2000, lose: 'request', times: 1 }],
  });
  // For a while nobody can ask what has become of it.
  const line = world.faults.add({ path: '/chat/me', lose: 'request' });
  await clock.advance(12_000);
  line();
  const { askBridge, openComputer } = phone.state();
  const ask = { peer: String(zhou), duration: 'month', locale: 'zh-CN', reception: { capability: 'agent.session' } };
  const { id } = fieldsOf(await phone.answer(askBridge('chat/share/client/begin', ask)));
  const share = { id: String(id), person: String(zhou), phone: '13800138001', password: 'Orvo2027', request: undefined };
  await phone.answer(openComputer(share));
  await clock.advance(300_000);
  expect([world.society.ties.openTo(mara).length, heard(), stateOf(phone)]).toEqual([0, 0, undefined]);
});
