// Two pages of one browser show the same draft. Whatever its user writes, sends and attaches in both while lines are slow, each word is
// with the computer once, or stands where it can be sent.
import { expect, it } from 'vitest';
import { createKeyedQueue } from '../../lib/serial-queue';
import { createMemoryPages } from '../../src/platform/other-pages/memory';
import { openComposer } from '../composer';
import { createDice } from '../dice';
import { picture } from '../sample-draft';
import { connectedPhone, startPhone } from '../whole-phone';

const wordsIn = (value: unknown) => JSON.stringify(value).match(/word\d+/g) ?? [];

/** Each `load` opens the session in one more page. */
async function openBrowser() {
  const { clock, world, kept, phone: first, computer, resting } = await connectedPhone();
  const [session = ''] = resting;
  first.host.dispose();
  const [newPages, turns] = [createMemoryPages(), createKeyedQueue<string>()];
  const browser = { ...kept, newPage: () => ({ pages: newPages(), takeTurn: turns.run }) };
  const load = async () => {
    const phone = startPhone(world, clock, browser);
    await clock.advance(3000);
    await phone.finish(phone.state().setActiveSession(session));
    await phone.finish(phone.state().reinjectOutbox(session));
    await phone.finish(phone.state().refreshConversation(session));
    return { phone, ...openComposer(phone, session) };
  };
  return { clock, world, computer, session, load };
}

/** Answers the words that are nowhere or twice. */
async function play(seed: number): Promise<readonly string[]> {
  const { upTo, pick } = createDice(seed);
  const { clock, world, computer, session, load } = await openBrowser();
  let [page, other] = [await load(), await load()];
  const written: string[] = [];
  const text = () => page.editor.store.getState().text;
  const deeds: readonly (readonly [weight: number, deed: () => unknown])[] = [
    [4, () => ([page, other] = [other, page])],
    [
      4,
      () => {
        const word = `word${written.length + 1}`;
        page.editor.write(`${text()}${word} `, text().length + word.length + 1);
        if (text().includes(word)) written.push(word);
      },
    ],
    [4, () => void page.send(true)],
    [2, () => page.editor.select({ start: 0, end: 0 })],
    [
      1,
      () => {
        const { ownerKey, key } = page.editor.desk.props().context ?? { ownerKey: '', key: '' };
        const names = Array.from({ length: 1 + upTo(5) }, () => `${clock.monotonic()} ${upTo(1e9)}`);
        for (const name of names)
          void page.phone.deps.drafts.changeComposerDraft(ownerKey, key, { kind: 'attachment', attachment: picture(name) });
      },
    ],
    [
      1,
      () => {
        page.editor.leave();
        page = { phone: page.phone, ...openComposer(page.phone, session) };
      },
    ],
    [
      1,
      async () => {
        page.phone.host.dispose();
        page = await load();
      },
    ],
    [3, () => world.faults.add({ path: pick(['/', 'mobile-work-batch']), delayMs: upTo(6000), times: 1 + upTo(3) })],
    [1, () => world.lines.break()],
  ];
  const bag = deeds.flatMap(([weight, deed]) => Array.from({ length: weight }, () => deed));
  for (let left = 25; left > 0; left--) {
    await pick(bag)();
    // Nobody is in the other page sooner.
    await clock.advance(500 + upTo(pick([10, 300, 3000])));
  }

  world.faults.clear();
  await clock.advance(60_000);
  for (const { phone } of [page, other]) phone.host.dispose();
  page = await load();
  await clock.advance(10_000);
  const unsent = page.phone.state().activeSessionRows.filter((row) => row.kind === 'user' && (row.failed || row.unconfirmed));
  const { items = [], queue = [] } = computer.engine.sessions.get(session) ?? {};
  const sent = items.flatMap(({ message }) => (message.role === 'user' ? message.parts : []));
  page.phone.host.dispose();
  const there = wordsIn([text(), unsent, sent, queue]);
  return written.filter((word) => there.filter((one) => one === word).length !== 1);
}

it('keeps the promise in two pages', async () => {
  for (let seed = 1; seed <= Number(process.env['SEEDS'] ?? 30); seed++)
    expect({ seed, broken: await play(seed) }).toEqual({ seed, broken: [] });
});

it('says that a prompt has not gone out, because another page has changed it', async () => {
  const { clock, world, load } = await openBrowser();
  const [page, other] = [await load(), await load()];
  page.editor.write('word', 4);
  await clock.advance(1000);
  world.faults.add({ path: 'mobile-work-batch', delayMs: 3000, times: 1 });
  void page.send();
  await clock.advance(500);
  other.editor.write('words', 5);
  await clock.advance(5000);
  expect([page.editor.store.getState().text, page.phone.state().notice?.text]).toEqual(['words', '这条消息已在另一个页面发出或修改']);
  for (const { phone } of [page, other]) phone.host.dispose();
});
