import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../../tests/whole-phone';

it('counts the roads that were tried and taken, and keeps their history', async () => {
  const { phone, clock, world, computer } = await connectedPhone({
    prepare(own) {
      own.computer('pc-studio').terrain.route = 'relay';
      own.faults.add({ door: 'lan', lose: 'request' });
    },
  });
  const { state } = phone;
  await clock.advance(5000);
  computer.direct.available = false;
  computer.direct.cut();
  await clock.advance(5000);
  expect(state().transportMode).toBe('tunnel');
  world.faults.clear();
  await phone.finish(state().connect());
  await clock.advance(1000);
  world.faults.add({ door: 'lan', lose: 'request' });
  await phone.finish(state().listWorkspaceDirectories('/Users/xiaohe'));

  const modes = state()
    .getTransportEvents()
    .filter(({ kind }) => kind === 'mode');
  expect(modes.map(({ detail }) => detail.replace(/\d+/g, '…')).reverse()).toEqual([
    '恢复 #… TURN中继 RPC=…ms',
    '恢复 #… WiFi局域网 RPC=…ms',
    '回落 Orvo 邮局：LAN 请求网络错误',
  ]);
  expect(state().transportStats).toEqual({ lanTry: 3, lanOk: 1, rtcTry: 2, rtcOk: 1, tunnelTry: 1, tunnelOk: 2 });
  phone.host.dispose();
});
