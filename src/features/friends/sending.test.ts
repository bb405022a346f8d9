import { describe, expect, it } from 'vitest';
import { codedError, messageOf } from '../../../lib/coded-error';
import type { JsonRecord } from '../../../lib/json';
import { isOutcomeUnknown, writeOrFind } from '../../../lib/write-or-find';
import { FriendCommandError } from '../../../shared/friends/friend-command-error';
import { createMemoryRuntime } from '../../../tests/memory-runtime';
import { createStorageProcess } from '../../platform/storage-faults';
import type { Drafts } from '../control-plane/prompts/drafts/create-drafts';
import type { AccountCard } from './model/account-card';
import { conversationRows } from './model/conversation-rows';
import { withSentCard, withSentLetter } from './read-conversation';
import { createTextSender } from './send-text';
import { createShareCeremony } from './share-ceremony';
import { rememberTry } from './write-once';
import { createWriting, type Writing } from './writing';

type Fate = 'arrives' | 'never arrives' | 'is not answered' | 'is refused' | 'is the last it hears';

/** Somebody who writes to a friend. Both ways forget no word. */
function start(drafts?: Drafts) {
  const said = { letters: [] as string[], cards: [] as string[] };
  const fates: Fate[] = [];
  const keys: unknown[] = [];
  let isAway = false;
  let isHere = true;
  const take = async (way: 'letters' | 'cards', text: string) => {
    const fate = fates.shift() ?? 'arrives';
    if (fate === 'is refused') throw new FriendCommandError('friend_unavailable');
    if (fate !== 'never arrives') said[way].push(text);
    isAway ||= fate === 'is the last it hears';
    if (fate !== 'arrives') throw codedError('request_timeout');
    return null;
  };
  const bridgeCommand = async (operation: string, { text, idempotencyKey }: JsonRecord) => {
    if (isAway) throw codedError('pc_bridge_offline');
    if (operation === 'messages.list') return { items: said.letters.map((letter, seq) => ({ seq, direction: 'out', text: letter })) };
    keys.push(idempotencyKey);
    return take('letters', text as string);
  };
  const writing = drafts && createWriting({ drafts, owner: 'me', key: 'person:7' });
  const send = createTextSender({
    to: { kind: 'person', person: '7' },
    askBridge: () => Promise.reject(new Error('nobody was asked to')),
    bridgeCommand,
    sendCard: (_person, text, find) => writeOrFind({ write: () => take('cards', text), find }),
    readCards: async () => said.cards.map((content, id) => ({ id: `card ${id}`, content, type: 'text', isOwn: true }) as AccountCard),
    makeKey: () => `key ${new Set(keys).size + 1}`,
    lastTry: writing?.lastTry ?? rememberTry(),
    isHere: () => isHere,
  });
  return {
    said,
    keys,
    writing,
    signOut: () => void (isHere = false),
    /** What becomes of the next ones. */
    meet: (...next: readonly Fate[]) => fates.push(...next),
    press: (text: string, way: 'letters' | 'cards' = 'letters') =>
      send(text, way, false).then(
        () => 'sent',
        (error: unknown) => (isOutcomeUnknown(error) ? 'unknown' : messageOf(error)),
      ),
  };
}

describe('what the user writes', () => {
  it.each(['letters', 'cards'] as const)('is there once by %s, however often it is pressed', async (way) => {
    const phone = start();
    phone.meet('is not answered', 'never arrives', 'is refused');
    const texts = ['好', '行', '行', '行', '好'];
    const outcomes: string[] = [];
    for (const text of texts) outcomes.push(await phone.press(text, way));
    expect(outcomes).toEqual(['sent', 'request_timeout', 'friend_unavailable', 'sent', 'sent']);
    expect(phone.said[way]).toEqual(['好', '行', '好']);
    // What is refused is over: the next one is another.
    expect(phone.keys).toEqual(way === 'cards' ? [] : ['key 1', 'key 2', 'key 2', 'key 3', 'key 4']);
    await Promise.all([phone.press('快', way), phone.press('快', way)]);
    expect(phone.said[way].filter((text) => text === '快')).toEqual(['快']);
  });

  it('does not go the other way as well when its answer was lost', async () => {
    const phone = start();
    phone.meet('is the last it hears');
    expect([await phone.press('七点到'), await phone.press('七点到', 'cards'), phone.said.cards]).toEqual(['unknown', 'unknown', []]);
    // Another text does.
    expect([await phone.press('八点到', 'cards'), phone.said.cards]).toEqual(['sent', ['八点到']]);
  });

  it('goes out in no other name when its writer leaves meanwhile', async () => {
    const phone = start();
    const pressed = phone.press('七点到');
    await Promise.resolve();
    phone.signOut();
    expect([await pressed, phone.said.letters]).toEqual(['writer_left', []]);
  });

  it('stays here while the phone cannot keep a record of it', async () => {
    let isFull = true;
    const process = createStorageProcess(({ kind }) => (kind === 'change' && isFull ? 'fail' : undefined));
    const phone = start(createMemoryRuntime(undefined, {}, { process }).deps.drafts);
    expect([await phone.press('七点到'), phone.said.letters, phone.writing?.lastTry.get()]).toEqual(['try_not_kept', [], null]);
    isFull = false;
    expect([await phone.press('七点到'), phone.said.letters]).toEqual(['sent', ['七点到']]);
  });

  it('stands there after the app has ended, and is known to have been sent', async () => {
    const texts = new Map<string, string>();
    const begin = async () => {
      const phone = start(createMemoryRuntime(undefined, {}, { texts }).deps.drafts);
      await phone.writing?.loaded;
      return phone;
    };
    const first = await begin();
    first.writing?.write('七点到 ');
    first.writing?.mention('七点到 @青', 'member 1');
    first.meet('is not answered');
    void first.writing?.send(() => new Promise(() => void first.press('七点到 @青').then(() => undefined)));
    await first.writing?.flush();

    const second = await begin();
    expect(second.writing?.store.getState()).toEqual({ text: '七点到 @青', targets: ['member 1'], isSending: false });
    second.said.letters.push(...first.said.letters);
    expect([await second.press('七点到 @青'), second.keys]).toEqual(['sent', []]);

    const third = await begin();
    third.writing?.settle(({ text, before }) => text === '七点到 @青' && before.length === 0);
    expect(third.writing?.store.getState().text).toBe('');
  });
});
it.each([
  ['the next one behind it', ['好', '好 明天', '好 明天见'], '明天见'],
  ['something in front of it', ['好', '你好'], '你'],
  ['another text in its place', ['好', '', '你', '你好吗'], '你好吗'],
])('takes away what has arrived, and leaves %s', async (_, typed, left) => {
  const writing = createWriting({ drafts: createMemoryRuntime().deps.drafts, owner: 'me', key: 'person:7' });
  await writing.loaded;
  writing.write(typed[0] ?? '');
  await writing.send(async () => {
    typed.forEach(writing.write);
  });
  expect(writing.store.getState().text).toBe(left);
});

it('has what was written or sent in another page of the app', async () => {
  const { drafts } = createMemoryRuntime().deps;
  const open = () => createWriting({ drafts, owner: 'me', key: 'person:7' });
  const [here, there] = [open(), open()];
  const textOf = ({ store }: typeof here) => store.getState().text;
  here.write('你好');
  await here.flush();
  there.follow();
  await expect.poll(() => textOf(there)).toBe('你好');
  await there.send(() => Promise.resolve());
  await there.flush();
  here.follow();
  await expect.poll(() => textOf(here)).toBe('');
});

it.each([
  ['arrives', () => Promise.resolve(), 'und mehr'],
  ['does not arrive', () => Promise.reject(new Error('offline')), '你好 und mehr'],
])('what is written on in another page stays in both when what was there before %s', async (_, outcome, left) => {
  const { drafts } = createMemoryRuntime().deps;
  const [here, there] = [0, 1].map(() => createWriting({ drafts, owner: 'me', key: 'person:7' })) as [Writing, Writing];
  const texts = () => [here, there].map(({ store }) => store.getState().text);
  here.write('你好');
  await here.flush();
  there.follow();
  await expect.poll(texts).toEqual(['你好', '你好']);
  let end = () => {};
  const sending = here.send(() => new Promise<void>((resolve) => (end = resolve)).then(outcome)).catch(() => undefined);
  there.write('你好 und mehr');
  await there.flush();
  here.follow();
  await expect.poll(texts).toEqual(['你好 und mehr', '你好 und mehr']);
  end();
  await sending;
  await here.flush();
  there.follow();
  await expect.poll(texts).toEqual([left, left]);
});

it('shows what was sent at once, and once, also when it had been read after a try without an answer', () => {
  const letters = { rows: conversationRows([{ seq: 4, direction: 'out', text: '好' }]), through: 0, computers: [] };
  const idsAfter = (text: string, reply: unknown) => withSentLetter(letters, text, reply, 9).rows.map(({ id }) => id);
  expect(idsAfter('好', { seq: 4 })).toEqual(['4']);
  expect(idsAfter('行', null)).toEqual(['4', 'sent 9']);
  expect(withSentCard([], { id: 'card', type: 'text', text: '行' }).map(({ id }) => id)).toEqual(['card']);
  expect(withSentCard([], null)).toEqual([]);
});

it('cancels what begins after the user has gone, or has chosen another time', async () => {
  let answer: (reply: unknown) => void = () => undefined;
  const cancelled: unknown[] = [];
  const askBridge = (path: string, body?: object) => {
    if (path.endsWith('cancel')) cancelled.push(body);
    return path.endsWith('begin') ? new Promise((resolve) => (answer = resolve)) : Promise.resolve(null);
  };
  const ceremony = createShareCeremony({
    askBridge,
    openComputer: () => Promise.reject(codedError('request_timeout')),
    person: '7',
    request: undefined,
    duration: 'month',
  });
  const begin = async (duration: 'month' | 'half-year', id: string, meanwhile = () => undefined as void) => {
    const begun = ceremony.begin(duration);
    meanwhile();
    answer({ id });
    await begun;
  };
  await begin('month', 'late', ceremony.end);
  expect([cancelled, ceremony.state().begun]).toEqual([[{ id: 'late' }], null]);
  await begin('month', 'one');
  await begin('half-year', 'two');
  expect([cancelled.at(-1), ceremony.state().duration]).toEqual([{ id: 'one' }, 'half-year']);
  // The same one can be finished with another password.
  expect([await ceremony.finish('13800138001', 'secret'), ceremony.state().begun?.id]).toEqual([null, 'two']);
});
