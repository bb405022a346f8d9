// What the user changes at the computer's providers from the phone, over lines that lose answers.
import { deepEqual, equal, match, ok } from 'node:assert/strict';
import { messageOf } from '../../lib/coded-error';
import { fieldsOf } from '../../lib/json';
import { connectedPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

/**
 * The end of the first run searches for this text as a substring, so it has to stay distinctive
 * enough to turn up nowhere by chance.
 */
const SECRET = 'hh-the-users-own-secret';

/**
 * Sends a key four times, three times to the pool and once inside a custom provider, then searches
 * what was collected from the phone for its text. Traffic recording has to start before the first
 * send, or the search would miss what went out earlier.
 */
async function keepsKeysToTheComputer({ say }: Stage) {
  const { phone, world, clock, kept } = await connectedPhone();
  const { addApiKey, getApiKeyPool, addCustomProvider, buildTransportDiagnostics } = phone.state();
  const traffic = phone.deps.diagnostics.traffic;
  traffic.startTrafficRecording();
  const calls = () => world.log.find({ computer: 'pc-studio', path: /apikey-pool|providers.custom/, method: 'POST' });
  // A read that fails gives -1, which no pool length can equal.
  const count = async () => {
    const pool = await phone.finish(getApiKeyPool('hanhai'));
    return pool?.status === 'fulfilled' ? pool.value.length : -1;
  };
  world.log.clear();

  equal((await phone.finish(addApiKey('hanhai', { key: SECRET }, null)))?.status, 'fulfilled');
  const refused = await phone.finish(addApiKey('hanhai', { key: `bad-${SECRET}` }, null));
  ok(refused?.status === 'rejected');
  // Only the answer is lost: the phone sees a failure although the key has been stored. If it sent
  // the key again by itself, a fourth POST would join the three that are counted below.
  world.faults.add({ path: 'apikey-pool', method: 'POST', times: 1, lose: 'reply' });
  const lost = await phone.finish(addApiKey('hanhai', { key: SECRET }, null));
  ok(lost?.status === 'rejected');
  deepEqual([calls().length, await count()], [3, 3]);
  say(`taken, refused, and taken with a lost answer (${messageOf(lost.reason)}): each key went out once`);

  const gateway = { name: '工作室', baseUrl: 'https://slow.example/v1', apiKey: SECRET, api: 'openai-completions' };
  const started = clock.monotonic();
  equal((await phone.finish(addCustomProvider(gateway)))?.status, 'fulfilled');
  say(`a provider that takes ${Math.round((clock.monotonic() - started) / 1000)} s is waited for`);

  // The set folds the four POSTs into the roads they took. A single one by another road would add
  // a second element.
  deepEqual(new Set(calls().map(({ door }) => door)), new Set(['tunnel']));
  await clock.advance(5000);
  // Array.from matters because JSON.stringify writes a Map as {}, and a search in that would
  // succeed without having looked at any entry.
  const remembered = [
    Array.from(kept.saved),
    Array.from(kept.texts),
    await traffic.stopTrafficRecording(),
    buildTransportDiagnostics(),
    phone.state(),
  ];
  // The refused key was the same text behind a prefix, so this one search covers it too.
  ok(!JSON.stringify(remembered).includes(SECRET));
  say('in the home network they take the sealed way; the phone keeps none of them');
  phone.host.dispose();
}

async function changesOneBlock({ say }: Stage) {
  const { phone, world, clock, resting, open } = await connectedPhone();
  const { changeDefaults, showCatalogContents, loadChatDefaults, readComputer } = phone.state();
  await phone.finish(showCatalogContents());
  equal(phone.state().agentCatalog, null);
  const settings = async () => {
    const read = await phone.finish(readComputer((calls) => calls.getAgentSettings()));
    return fieldsOf(read?.status === 'fulfilled' ? read.value : null);
  };
  const before = await settings();
  const selection = { providerId: 'hanhai', modelId: 'hanhai-max' };

  // A change first reads the settings, and that read now takes 800 ms. The session is opened 300
  // ms into it, so the save is still under way while the phone turns to something else.
  const slow = world.faults.add({ path: '/agent/settings', method: 'GET', delayMs: 800 });
  const saving = phone.finish(changeDefaults({ selection }));
  await clock.advance(300);
  await open(resting[0] ?? '');
  slow();
  equal((await saving)?.status, 'fulfilled');
  const after = await settings();
  // Spreading the earlier settings and the earlier block makes every other field part of the
  // check. The model is written as provider and model joined by a slash.
  deepEqual(after, { ...before, dedide: { ...fieldsOf(before['dedide']), defaultModel: 'hanhai/hanhai-max' } });
  const { catalogContents } = phone.state();
  equal(catalogContents?.defaults.status === 'ready' && catalogContents.defaults.label, '瀚海 Max');
  say('another default model, while a session is being opened: written, and nothing else of the settings has changed');

  // The answer has status 200 and is valid JSON, but it is a string and not an object. Writing
  // back a block built on it would lose the user's other settings. The fault lasts for one read,
  // so the check below sees the real ones.
  world.faults.add({ path: '/agent/settings', method: 'GET', times: 1, instead: { status: 200, body: '"busy"' } });
  const unreadable = await phone.finish(changeDefaults({ thinkingLevel: 'low' }));
  match(String(unreadable?.status === 'rejected' && unreadable.reason), /agent_settings_invalid/);
  // The computer still holds what the first change left, while the phone's own defaults already
  // include the level 'low'.
  deepEqual([await settings(), await loadChatDefaults()], [after, { selection, thinkingLevel: 'low' }]);
  say('settings that cannot be read are not written back; the phone remembers the choice all the same');

  // The first write lands a second late. If the second change read the settings before that, its
  // own write would carry the old model back, so the two must not overlap.
  world.faults.add({ path: '/agent/settings', method: 'PUT', times: 1, delayMs: 1000 });
  const both = [
    changeDefaults({ selection: { providerId: 'hanhai', modelId: 'hanhai-lite' } }),
    changeDefaults({ thinkingLevel: 'medium' }),
  ];
  await phone.finish(Promise.all(both));
  const dedide = { ...fieldsOf(before['dedide']), defaultModel: 'hanhai/hanhai-lite', defaultThinkingLevel: 'medium' };
  deepEqual(await settings(), { ...before, dedide });
  say('a model and a level, one right after the other on a slow line: the computer has both');

  // This one has no levels at all.
  await phone.finish(changeDefaults({ selection: { providerId: 'desk-local', modelId: 'pebble-8b' } }));
  await phone.finish(phone.state().refreshHomeModel());
  const { status, model, thinkingLevel } = phone.state().homeDefault;
  // The computer still holds the level 'medium' from the change before. The new model has no
  // levels, so the home default falls back to 'off' instead of passing that one on.
  deepEqual([status, model?.modelId, thinkingLevel], ['ready', 'pebble-8b', 'off']);
  say('a workspace without a choice of its own starts with it, also when it lacks the level that stands beside it');
  phone.host.dispose();
}

export const scenario: Scenario = {
  about: "the computer's providers from the phone: keys that nobody else sees, and one setting changed among many",
  async run(stage) {
    await keepsKeysToTheComputer(stage);
    await changesOneBlock(stage);
  },
};
