/*
 * Sends prompts to an in-memory cloud through a chat visit and counts how often each one arrives.
 * A first phone loses an answer and is ended while the cloud thinks; a second one starts from the
 * same kept storage and finishes the work. On that second phone the account is then changed in the
 * middle of five kinds of call. The cloud and the storage are shared by all the steps, so the
 * arrivals and drafts of earlier steps count in the later checks.
 */
import { deepEqual, equal } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../../sandbox/world';
import { createCloudChatVisit } from '../../src/components/cloud-chat/cloud-chat-visit';
import { snapshotOwnerFromState } from '../../src/features/control-plane/core/snapshot-owner';
import { createMemoryCloud } from '../memory-cloud';
import { newPhone, startPhone } from '../whole-phone';
import type { Scenario } from './scenario';

const xiaohe = '13800138001';
const mara = '13800138002';

export const scenario: Scenario = {
  about: 'people without a computer talk to the cloud: each prompt arrives once, whatever is lost or ended on the way',
  async run({ say }) {
    const clock = createManualClock();
    const { http, peerConnections, settings } = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
    const world = { http, peerConnections, settings: { ...settings, environment: 'test' } };
    const cloud = createMemoryCloud();
    const kept = newPhone();
    // Without a number nobody signs in, and the account comes from what `kept` holds. The restart
    // below depends on this.
    const start = async (number?: string) => {
      const phone = startPhone(world, clock, kept, undefined, { cloudChat: cloud.client });
      await phone.finish(phone.state().hydrate());
      if (number !== undefined) await phone.finish(phone.state().loginToAccount(number, 'Orvo2027'));
      const visit = createCloudChatVisit({
        chats: phone.services().cloudChats,
        drafts: phone.deps.drafts,
        owner: snapshotOwnerFromState(phone.state(), 'cloud') ?? '',
      });
      // In order: the replies, the prompt still pending, the draft, and the busy and failed marks.
      // Checks that slice from 1 leave out the replies.
      const see = () => {
        const { record, text, busy, failed } = visit.store.getState();
        return [record?.messages.map((reply) => reply.text), record?.pending?.text, text, busy, failed];
      };
      await phone.finish(visit.begin());
      return { ...phone, visit, see };
    };

    const first = await start(xiaohe);
    await first.finish(first.visit.create());
    first.visit.write('灯笼几时发货');
    cloud.trouble.losesAnswers = 1;
    await first.finish(first.visit.send());
    deepEqual(first.see(), [['关于「灯笼几时发货」'], undefined, '', false, false]);
    // One number for each prompt, telling how often it arrived. The lost answer did not lead to a
    // second sending.
    deepEqual(cloud.arrivals(), [1]);
    say('the answer to a prompt is lost: it has arrived once, its reply shows');

    cloud.trouble.thinksForever = true;
    first.visit.write('画一张图');
    await first.finish(first.visit.send());
    // An unanswered prompt stays both pending and in the draft, and the visit comes to rest
    // without calling it failed.
    deepEqual(first.see().slice(1), ['画一张图', '画一张图', false, false]);
    // Three lookups among the last seven calls: the waiting is bounded, and `send` returns
    // although the cloud never answers.
    equal(cloud.calls.slice(-7).filter((call) => call === 'lookup').length, 3);
    first.visit.end();
    await clock.advance(1000);
    first.host.dispose();
    const second = await start();
    deepEqual(second.see().slice(1), ['画一张图', '画一张图', false, false]);
    cloud.trouble.thinksForever = false;
    cloud.answer('画好了');
    // Nothing is written before this: `send` takes up the restored prompt. The arrivals below stay
    // at one each, so the cloud was not given it again.
    await second.finish(second.visit.send());
    deepEqual(second.see(), [['关于「灯笼几时发货」', '画好了'], undefined, '', false, false]);
    deepEqual(cloud.arrivals(), [1, 1]);
    say('the app is ended while the cloud thinks: started anew it goes on with the same prompt');

    cloud.trouble.thinksForever = true;
    second.visit.write('还有一句');
    await second.finish(second.visit.send());
    second.visit.end();
    cloud.answer('好的');
    await second.finish(second.visit.begin());
    await second.finish(second.visit.refresh());
    // The answer came while no visit was open. Beginning and refreshing must clear the draft along
    // with the pending prompt, or the user would send it again.
    deepEqual(second.see().slice(1), [undefined, '', false, false]);
    say('left and synchronised later: what was answered does not wait to be sent again');
    second.visit.write('还有一句');
    await second.finish(second.visit.refresh());
    // Equal words alone do not clear a draft; this one was typed after the earlier prompt was
    // settled.
    equal(second.see()[2], '还有一句');
    say('the same words written once more stay until they are sent');
    second.visit.write('');

    cloud.trouble.thinksForever = false;
    for (const moment of ['lookup', 'send', 'read', 'discover', 'create'] as const) {
      const { visit, finish, state } = second;
      await finish(visit.begin());
      visit.write(`在${moment}时换人`);
      cloud.trouble.during = (call) => {
        if (call !== moment) return undefined;
        // The hook is put away before the sign-in, so that it fires once, even if another call of
        // the same kind follows.
        cloud.trouble.during = () => undefined;
        return state().loginToAccount(mara, 'Orvo2027');
      };
      // Making a chat reaches `discover` and `create`; sending reaches the other three.
      await finish(['discover', 'create'].includes(moment) ? visit.create() : visit.send());
      const hers = createCloudChatVisit({
        chats: second.services().cloudChats,
        drafts: second.deps.drafts,
        owner: snapshotOwnerFromState(state(), 'cloud') ?? '',
      });
      await finish(hers.begin());
      const { record, chats, failed } = hers.store.getState();
      // The new owner must find no record, no chats and no failure from the interrupted step.
      deepEqual([moment, state().accountUser?.id, record, chats, failed], [moment, '204977', null, [], false]);
      visit.end();
      hers.end();
      // The first account returns, so that the next round again starts with his chat and ends with
      // hers.
      await finish(state().loginToAccount(xiaohe, 'Orvo2027'));
    }
    await second.finish(second.visit.begin());
    await second.finish(second.visit.send());
    // Prompts cut off by a change of account may be finished now. The set has the single value 1
    // if no prompt arrived twice, however many there are.
    deepEqual([second.see()[1], new Set(cloud.arrivals())], [undefined, new Set([1])]);
    say('somebody else signs in at any step: nothing of the one is kept or shown under the other');
  },
};
