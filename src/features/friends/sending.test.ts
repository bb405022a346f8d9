import { describe, expect, it, vi } from 'vitest';
import { codedError } from '../../../lib/coded-error';
import type { JsonRecord } from '../../../lib/json';
import { writeOrFind } from '../../../lib/write-or-find';
import { FriendCommandError } from '../../../shared/friends/friend-command-error';
import type { AccountCard } from './model/account-card';
import { conversationRows } from './model/conversation-rows';
import { withSentCard, withSentLetter } from './read-conversation';
import { createTextSender } from './send-text';
import { createShareCeremony } from './share-ceremony';

const lost = () => Promise.reject(codedError('request_timeout'));
const refused = () => Promise.reject(new FriendCommandError('friend_unavailable'));
const notNow = () => Promise.reject(new FriendCommandError('too_often', 429));

describe('what the user writes', () => {
  const cardOf = (id: string, content: string) => ({ id, content, type: 'text', isOwn: true }) as AccountCard;
  const start = () => {
    let keys = 0;
    const bridgeCommand = vi.fn<(operation: string, params: JsonRecord) => Promise<unknown>>(async () => null);
    const sendCard = vi.fn<() => Promise<unknown>>(async () => null);
    const readCards = vi.fn<() => Promise<readonly AccountCard[]>>(async () => []);
    const to = { kind: 'person', person: '7' } as const;
    const send = createTextSender({
      to,
      askBridge: lost,
      bridgeCommand,
      sendCard: (_person, _text, find) => writeOrFind({ write: sendCard, find }),
      readCards,
      makeKey: () => `key ${++keys}`,
    });
    return { send, bridgeCommand, sendCard, readCards };
  };
  const keysOf = ({ bridgeCommand }: ReturnType<typeof start>) => bridgeCommand.mock.calls.map(([, { idempotencyKey }]) => idempotencyKey);

  it('keeps its key while nobody knows how the first try has ended', async () => {
    const phone = start();
    phone.bridgeCommand.mockImplementationOnce(lost).mockImplementationOnce(notNow).mockImplementationOnce(refused);
    await expect(phone.send('好', 'letters', null)).rejects.toThrow('outcome_unknown');
    await expect(phone.send('好', 'letters', null)).rejects.toThrow('too_often');
    await expect(phone.send('好', 'letters', null)).rejects.toThrow('friend_unavailable');
    await phone.send('好', 'letters', null);
    await phone.send('好', 'letters', null);
    expect(keysOf(phone)).toEqual(['key 1', 'key 1', 'key 1', 'key 2', 'key 3']);
  });

  it('is no second card when it was not known which cards there were, and a look in between was refused', async () => {
    const phone = start();
    phone.readCards.mockResolvedValueOnce([cardOf('old', '好')]);
    phone.sendCard.mockImplementationOnce(lost);
    await expect(phone.send('好', 'cards', null)).rejects.toThrow('request_timeout');
    phone.readCards.mockImplementationOnce(refused);
    await expect(phone.send('好', 'cards', null)).rejects.toThrow('friend_unavailable');
    phone.readCards.mockResolvedValueOnce([cardOf('old', '好'), cardOf('new', '好')]);
    await phone.send('好', 'cards', null);
    expect(phone.sendCard).toHaveBeenCalledTimes(1);
  });

  it('goes out once when it is pressed again on its way, and keeps the key of another text', async () => {
    const phone = start();
    let arrive: (reply: unknown) => void = () => undefined;
    phone.sendCard.mockImplementationOnce(() => new Promise((resolve) => (arrive = resolve)));
    const presses = [phone.send('好', 'cards', []), phone.send('好', 'cards', [])];
    phone.bridgeCommand.mockImplementationOnce(lost);
    await expect(phone.send('行', 'letters', null)).rejects.toThrow('outcome_unknown');
    arrive(null);
    await Promise.all(presses);
    await phone.send('行', 'letters', null);
    expect([phone.sendCard.mock.calls.length, ...keysOf(phone)]).toEqual([1, 'key 2', 'key 2']);
  });

  it('counts as sent when the letter is there after a try without an answer', async () => {
    const phone = start();
    const [old, fresh] = [4, 5].map((seq) => ({ seq, direction: 'out', text: '好' }));
    const answers = [lost, async () => ({ items: [fresh, old] }), lost, async () => ({ items: [old] })];
    for (const answer of answers) phone.bridgeCommand.mockImplementationOnce(answer);
    expect(await phone.send('好', 'letters', [{ id: '4' }])).toBe(null);
    await expect(phone.send('好', 'letters', [{ id: '4' }])).rejects.toThrow('request_timeout');
  });

  it('is no second card when the first has arrived after all', async () => {
    const phone = start();
    const before = [cardOf('old', '好')];
    phone.sendCard.mockImplementationOnce(lost);
    await expect(phone.send('好', 'cards', before)).rejects.toThrow('request_timeout');
    phone.readCards.mockResolvedValueOnce([...before, cardOf('new', '好')]);
    await phone.send('好', 'cards', before);
    expect(phone.sendCard).toHaveBeenCalledTimes(1);

    phone.sendCard.mockImplementationOnce(lost);
    await expect(phone.send('行', 'cards', before)).rejects.toThrow('request_timeout');
    phone.readCards.mockResolvedValueOnce(before);
    await phone.send('行', 'cards', before);
    expect(phone.sendCard).toHaveBeenCalledTimes(3);
  });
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
  const ceremony = createShareCeremony({ askBridge, openComputer: lost, person: '7', request: undefined, duration: 'month' });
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
