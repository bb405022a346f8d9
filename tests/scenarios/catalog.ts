// What the phone asks of the computer to know its models: only what it does not know yet.
import { deepEqual, equal, ok } from 'node:assert/strict';
import { isAbort } from '../../lib/coded-error';
import { connectedPhone, startPhone, type WholePhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

const swift = { providerId: 'dedide', modelId: 'tidewater-3-swift' };

/**
 * Gives a connected phone whose start-up requests are over and struck from the log, so that
 * `asked` counts just what a test causes. With `isOld` the bootstrap route answers 404, which
 * makes the phone treat the computer as an older one.
 */
async function moveIn(isOld = false) {
  const home = await connectedPhone({
    prepare({ faults }) {
      if (isOld) faults.add({ path: 'mobile-bootstrap-v1', answer: { status: 404 } });
    },
  });
  const { clock, world, kept } = home;
  await clock.advance(2000);
  world.log.clear();
  return {
    ...home,
    restart: () => startPhone(world, clock, kept),
    /** What has been asked since the last look. */
    asked() {
      // Reading the log also empties it, so each call tells what came since the one before.
      const paths = world.log.find({ computer: 'pc-studio', path: /^\/agent\/(settings|models|providers)/ }).map(({ path }) => path);
      world.log.clear();
      return paths.map((path) => {
        const url = new URL(path, 'http://computer');
        const profile = url.searchParams.get('profile') === null ? 'all of ' : '';
        // A path with a profile and a known version, for example on models, becomes "models
        // since"; settings with neither become "all of settings". The host given to `URL` merely
        // makes a bare path parse.
        return `${profile}${url.pathname.slice('/agent/'.length)}${url.searchParams.get('knownVersion') === null ? '' : ' since'}`;
      });
    },
  };
}

const load = (phone: WholePhone, force = false) => phone.answer(phone.state().loadAgentCatalog(force));

async function asksForWhatIsNew({ say }: Stage) {
  const { phone, clock, computer, asked, restart, world } = await moveIn();
  const first = await load(phone);
  deepEqual([first.models.length, first.providers.length, asked()], [5, 4, ['models']]);
  say('first: the models; everything else has come with the synchronisation');
  await load(phone);
  deepEqual(asked(), []);
  say('again: nothing');
  await load(phone, true);
  deepEqual(asked(), ['settings', 'models since']);
  // Strict equality on arrays compares identity: an answer without changes must leave the very
  // same list in place.
  equal(phone.state().agentCatalog?.models, first.models);
  say('when the user insists: both, and the answer is that nothing has changed');

  await computer.otherDevice.hideModel(swift);
  await clock.advance(1000);
  // The set leaves open how often each was asked and in which order.
  deepEqual([phone.state().agentCatalog?.models.length, new Set(asked())], [4, new Set(['settings', 'models since'])]);
  say('another device takes a model away: it goes here too');

  // This answer is held back for two seconds. The second model goes 500 ms after the request, so
  // the answer that then arrives still knows it and must not bring it back: the count has to be 3,
  // not 4.
  world.faults.add({ path: 'mobile-bootstrap', replyMs: 2000, times: 1 });
  void phone.state().refreshConversations();
  await clock.advance(500);
  await computer.otherDevice.hideModel({ providerId: 'dedide', modelId: 'tidewater-3' });
  await clock.advance(5000);
  equal(phone.state().agentCatalog?.models.length, 3);
  say('also while an answer is on its way that was written before');

  phone.host.dispose();
  // No request gets through from here until `heal`, so whatever the restarted phone shows comes
  // from what was kept.
  const heal = world.faults.add({ lose: 'request' });
  const later = restart();
  await clock.advance(10);
  // Not awaited: the check below looks at the state while this load is under way, and its failure
  // does not matter.
  void later
    .state()
    .loadAgentCatalog()
    .catch(() => undefined);
  await clock.advance(10);
  equal(later.state().agentCatalog?.models.length, 3);
  say('the next start shows it before the computer has answered');
  // This succeeds while requests are still being lost, which proves that the kept catalog is fresh
  // enough to need no answer.
  equal((await load(later)).models.length, 3);
  say('and for a minute needs no answer');
  heal();
  later.host.dispose();
}

async function changesTheComputer({ say }: Stage) {
  const { phone, clock, world } = await moveIn();
  const slow = world.faults.add({ path: '/agent/models', delayMs: 2000 });
  // Not awaited, so that the device can change while the request hangs. `finish` hands back the
  // settled outcome, and a rejection can be examined instead of thrown.
  const waiting = phone.finish(phone.state().loadAgentCatalog());
  await clock.advance(500);
  await phone.finish(phone.state().connectToDevice('pc-attic'));
  slow();
  const outcome = await waiting;
  // The load must end as an abort, which callers can tell from a real failure.
  ok(outcome?.status === 'rejected' && isAbort(outcome.reason));
  equal(phone.state().agentCatalog, null);
  const { models } = await load(phone);
  deepEqual([models.length, phone.state().agentCatalog?.models === models], [5, true]);
  say('another computer is chosen while the list is on its way: it is dropped, and nobody hears of it');
}

async function followsQuickChanges({ say }: Stage) {
  for (const isOld of [false, true]) {
    const { phone, clock, computer, world } = await moveIn(isOld);
    const { models } = await load(phone);
    world.faults.add({ path: '/agent/settings', replyMs: 50 });
    // The list takes 400 ms and the models go 200 ms apart, so the second goes while the list
    // asked for after the first is still on its way. Of five models three must remain; a phone
    // that trusted the earlier answer would keep four.
    world.faults.add({ path: '/agent/models', replyMs: 400 });
    for (const model of models.slice(0, 2)) {
      await computer.otherDevice.hideModel(model);
      await clock.advance(200);
    }
    await clock.advance(3000);
    equal(phone.state().agentCatalog?.models.length, 3);
  }
  say('two models go while the list is on its way: both are gone here, too, of any computer');
}

async function readsAnOlderComputer({ say }: Stage) {
  const { phone, asked } = await moveIn(true);
  const { contentHead, defaults, models } = await load(phone);
  // The prefix marks versions that do not come from the computer but are made for its lists.
  ok([contentHead.models, contentHead.providers, contentHead.defaults].every((version) => version.startsWith('legacy-sha256:')));
  deepEqual([defaults.status === 'ready' && defaults.selection.modelId, models.length], ['tidewater-3', 5]);
  // Requests for settings that name a profile are left aside; the others must carry neither a
  // profile nor a known version.
  deepEqual(new Set(asked().filter((what) => what !== 'settings')), new Set(['all of settings', 'all of models', 'all of providers']));
  say('an older computer is read whole, and its lists get versions of their own');
}

export const scenario: Scenario = {
  about: "the computer's models on the phone: only what is new is asked for, and the last ones are there at once",
  async run(stage) {
    await asksForWhatIsNew(stage);
    await changesTheComputer(stage);
    await followsQuickChanges(stage);
    await readsAnOlderComputer(stage);
  },
};
