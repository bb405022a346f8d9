// The model and the thinking level of a session are changed on the phone, and the computer has the last word.
import { deepEqual, equal, match, ok } from 'node:assert/strict';
import { wait } from '../../lib/clock';
import { messageOf } from '../../lib/coded-error';
import { fieldsOf } from '../../lib/json';
import { connectedPhone } from '../whole-phone';
import type { Scenario } from './scenario';

const max = { providerId: 'hanhai', modelId: 'hanhai-max' };
const swift = { providerId: 'dedide', modelId: 'tidewater-3-swift' };

export const scenario: Scenario = {
  about: 'another model for a session: written once, read back, and the old one again when the computer refuses',
  async run({ say }) {
    const { phone, world, clock, computer, resting, open } = await connectedPhone();
    const [id = ''] = resting;
    await open(id);
    await clock.advance(2000);
    // Reads the state anew at each call, because the value changes while a choice is under way.
    const shown = () => phone.state().sessionModelById[id]?.modelId;
    const first = shown();
    // Makes one choice and reports what showed before any time had passed, which calls went out,
    // and how it ended. The log is emptied first, so that calls of earlier choices do not count.
    const choose = async (model: typeof max) => {
      world.log.clear();
      const choosing = phone.state().chooseSessionModel(id, model);
      // A refusal may come before `finish` looks at the promise; this handler keeps it from
      // counting as unhandled. `finish` still reports the reason.
      choosing.catch(() => undefined);
      await clock.advance(0);
      const atOnce = shown();
      const settled = await phone.finish(choosing);
      const asked = world.log
        .find({ computer: 'pc-studio', path: `/agent/sessions/${id}` })
        .filter(({ path }) => /^\/agent\/sessions\/[^/?]+(\/model)?$/.test(path));
      const writes = asked.filter(({ method }) => method === 'POST').map(({ body }) => fieldsOf(JSON.parse(String(body)))['operationId']);
      return {
        atOnce,
        calls: asked.map(({ method }) => method),
        operations: new Set(writes).size,
        failure: settled?.status === 'rejected' ? settled.reason : null,
      };
    };

    deepEqual(await choose(max), { atOnce: 'hanhai-max', calls: ['POST', 'GET'], operations: 1, failure: null });
    equal(shown(), 'hanhai-max');
    say(`${first} → hanhai-max: it shows at once, is written once and read back`);

    // The delay leaves time to see the new model before the refusal takes it back, and `times: 1`
    // leaves the next choice alone.
    world.faults.add({ path: `${id}/model`, times: 1, delayMs: 100, answer: { status: 409, body: '{"error":"model_busy"}' } });
    const refused = await choose(swift);
    deepEqual([refused.atOnce, shown()], ['tidewater-3-swift', 'hanhai-max']);
    match(String(refused.failure), /409/);
    say(`refused: ${shown()} is there again, and the reason is "${messageOf(refused.failure)}"`);

    const partly = { status: 500, body: '{"error":{"code":"configuration.partial_success"}}' };
    world.faults.add({ path: `${id}/model`, times: 1, instead: partly });
    // Two POSTs but one operation: the repeat carries the same id, and the GET afterwards reads
    // the result.
    deepEqual(await choose(swift), { atOnce: 'tidewater-3-swift', calls: ['POST', 'POST', 'GET'], operations: 1, failure: null });
    say('taken in part: the same operation goes out once more');

    const heal = world.faults.add({ path: `${id}/model`, replyMs: 8000 });
    const late = await choose(max);
    heal();
    // Only the writes are counted, as the number of reads while waiting is not part of the
    // promise.
    deepEqual([late.calls.filter((method) => method === 'POST').length, late.failure, shown()], [1, null, 'hanhai-max']);
    say('no answer for five seconds: it is not written again, and holds when the computer has it');

    world.faults.add({ path: id, delayMs: 1200 });
    world.log.clear();
    // The choices fall at 0, 400, 800, 1200 and 1600 ms, while each request is held up for 1200
    // ms. `low` goes out at once; `medium` and `high` are replaced while they wait, and `minimal`
    // is the next to be written, then `xhigh`.
    const choices = ['low', 'medium', 'high', 'minimal', 'xhigh'].map(async (level, at) => {
      await wait(clock, at * 400);
      await phone.state().chooseSessionThinking(id, level);
    });
    const all = await phone.finish(Promise.allSettled(choices));
    // The overtaken choices have to succeed too: being replaced by a later one is no error for the
    // caller.
    ok(all?.status === 'fulfilled' && all.value.every(({ status }) => status === 'fulfilled'));
    const written = world.log.find({ method: 'POST', path: /thinking-level/ }).map(({ body }) => fieldsOf(JSON.parse(body))['level']);
    // Compares what was sent, what the phone shows and what the computer holds; the three could
    // differ.
    deepEqual(
      [written, phone.state().sessionThinkingById[id], computer.engine.sessions.get(id)?.thinkingLevel],
      [['low', 'minimal', 'xhigh'], 'xhigh', 'xhigh'],
    );
    say('five thinking levels within two seconds on a slow line: two that were overtaken are never written, and the last one holds');
    phone.host.dispose();
  },
};
