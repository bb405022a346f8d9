import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../../tests/whole-phone';
import type { ReadingCalls } from '../computer';

it('takes no refusal of the market for an empty one', async () => {
  const { phone, world } = await connectedPhone();
  world.faults.add({ path: '/ext/market/', answer: { status: 200, body: '{"ok":false,"error":"市场维护中"}' } });
  const questions: readonly ((calls: ReadingCalls) => Promise<unknown>)[] = [
    (calls) => calls.marketSearch('灯'),
    (calls) => calls.marketDiscover(),
    (calls) => calls.browseAppSource('echo'),
    (calls) => calls.appReviews('echo'),
  ];
  for (const ask of questions) {
    const answer = await phone.finish(phone.state().readComputer(ask));
    expect(answer).toMatchObject({ status: 'rejected', reason: { text: '市场维护中' } });
  }
  phone.host.dispose();
});
