/*
 * Drives an engine through the requests a phone would send, and checks what becomes of prompts:
 * sent twice, queued, stopped, tried again. openSession builds a new world and session for each
 * test, so no state passes between them. Time stands on a manual clock, so turns move on only when
 * a test advances it, and the length of each advance decides whether a turn is still running at
 * the next request. Checks compare the replies the phone gets with the session the engine holds.
 */
import { expect, it } from 'vitest';
import { fieldsOf, type JsonRecord } from '../../../lib/json';
import { createManualClock } from '../../../lib/manual-clock';
import { createSeededRandom } from '../../../lib/random';
import { canonicalUserMessageId } from '../../../lib/sha256';
import { canReleasePromptPayload, isPromptAcceptance } from '../../../shared/agent-contract/prompt-acceptance';
import { mergeStopEpisode } from '../../../src/features/control-plane/prompts/model/stop-episode';
import { pickUpPhone } from '../../hand-phone';
import { createWorld } from '../../world';

async function openSession() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(4), chores: 0 });
  const phone = await pickUpPhone(world, 'pc-studio');
  const { engine } = world.computer('pc-studio');
  const { value } = await phone.ask('POST', '/agent/sessions', { title: '测试', clientRequestId: 'cr_new' });
  const { id } = value as { readonly id: string };
  // The HTTP status is kept as http because the bodies have a status of their own, such as
  // 'queued'; one check can then cover both.
  const ask = async (method: string, path: string, body?: object): Promise<JsonRecord> => {
    const { status, value } = await phone.ask(method, `/agent/sessions/${id}${path}`, body);
    return { http: status, ...fieldsOf(value) };
  };
  const send = (text: string, clientRequestId: string, more = {}) => ask('POST', '/prompt', { text, clientRequestId, ...more });
  // Looks the session up on each call, so no check relies on an object fetched before an advance
  // or a restart.
  const read = () => {
    const session = engine.sessions.get(id);
    if (session === undefined) throw new Error('no session');
    return session;
  };
  const prompts = () => read().items.flatMap(({ message }) => (message.role === 'user' ? [message.parts[0]?.text] : []));
  return { clock, world, phone, engine, id, ask, send, read, prompts };
}

it('takes each request once, whatever became of the reply', async () => {
  const { clock, world, engine, id, send, read, prompts } = await openSession();
  // Only the reply is lost: the engine has taken the prompt although the phone's call throws. The
  // fault holds for one request, so the repeat gets through.
  world.faults.add({ path: '/prompt', times: 1, lose: 'reply' });
  await expect(send('你好', 'cr_1')).rejects.toThrow(TypeError);
  const again = await send('你好', 'cr_1');
  expect(isPromptAcceptance(again) && canReleasePromptPayload(again)).toBe(true);
  // The id follows from the session and the request id, which is how a repeat can name the same
  // message.
  expect(again['messageId']).toBe(canonicalUserMessageId(id, 'cr_1'));
  // Lets the first turn run out, so the next prompt meets an idle session.
  await clock.advance(60_000);

  // For 3000 ms the engine leaves open whether it took the prompt: the list stays at one, and the
  // receipt turns to 'admitted' only afterwards.
  engine.turns.doubtNext(3000);
  expect(await send('再来', 'cr_2')).toMatchObject({ status: 'acceptance_unknown' });
  expect(prompts()).toEqual(['你好']);
  await clock.advance(3000);
  expect(read().receipts[canonicalUserMessageId(id, 'cr_2')]).toMatchObject({ state: 'admitted', clientRequestId: 'cr_2' });

  // Even after a restart that forgets, the known request adds no message. The log counts sendings,
  // not messages: cr_1 went out three times (lost, repeated, after the restart) and cr_2 once.
  engine.restart({ forgets: true });
  await send('你好', 'cr_1');
  expect(prompts()).toEqual(['你好', '再来']);
  expect(world.log.perRequest({ path: '/prompt' })).toEqual({ cr_1: 3, cr_2: 1 });
});

it('keeps prompts behind a running turn, with their files, and lets them go', async () => {
  const { clock, ask, send, read, prompts } = await openSession();
  await send('第一条', 'cr_1');
  const file = { mime: 'text/plain', url: 'data:text/plain,hi', name: 'hi.txt' };
  expect(await send('第二条', 'cr_2', { attachments: [file] })).toMatchObject({ status: 'queued', position: 0, queueDepth: 1 });
  const { messageId } = await send('第三条', 'cr_3');
  // The queue cannot be drained while a turn runs, hence the conflict.
  expect(await ask('POST', '/queue/drain')).toMatchObject({ http: 409 });
  expect(await ask('DELETE', `/queue/${String(messageId)}`)).toMatchObject({ http: 200 });
  // Long enough for the running turn and the one queued behind it. The third prompt was deleted
  // before its turn came, so it never shows up.
  await clock.advance(90_000);
  expect(prompts()).toEqual(['第一条', '第二条']);
  expect(read().items.some(({ message }) => message.parts.some(({ kind }) => kind === 'attachment'))).toBe(true);
});

it('stops a turn, then also what would follow it', async () => {
  const { clock, ask, send, read, prompts } = await openSession();
  // Merging into undefined reads each stop reply by itself, without what earlier ones said.
  const stop = async (stopActionId: string) => mergeStopEpisode(undefined, (await ask('POST', '/abort', { stopActionId }))['stop']);
  await send('第一条', 'cr_1');
  await send('第二条', 'cr_2');
  await send('第三条', 'cr_3');
  // Half a second in, the first turn is still running and two prompts wait behind it.
  await clock.advance(500);
  const first = await stop('stop_1');
  expect(first).toMatchObject({ count: 1, phase: 'settling', canStop: true });
  // Repeating the same action id is no second stop: the count stays 1.
  expect(await stop('stop_1')).toEqual(first);
  // The first stop ends only the running turn, and the second prompt then starts. A stop with a
  // new id during this phase also holds back the rest.
  await clock.advance(2000);
  expect(read().stop).toMatchObject({ count: 1, phase: 'continuing' });
  const second = await stop('stop_2');
  expect(second).toMatchObject({ count: 2, phase: 'stopped', canStop: false, lastActionId: 'stop_2' });
  await clock.advance(2000);
  // The third prompt is still queued and has not become a message.
  expect([read().busy, read().queue.length, prompts()]).toEqual([false, 1, ['第一条', '第二条']]);

  // Draining opens a new episode with its count back at 0, and the prompt that was left then runs.
  const drained = mergeStopEpisode(second, (await ask('POST', '/queue/drain'))['stopEpisode']);
  expect(drained).toMatchObject({ epoch: 1, count: 0, phase: 'idle' });
  await clock.advance(90_000);
  expect([read().busy, read().queue]).toEqual([false, []]);
});

it('tries a failed turn again, and only a failed one', async () => {
  const { clock, send, read, prompts } = await openSession();
  // With no failed turn behind it, the command is done at once and starts nothing.
  expect(await send('/retry', 'cr_0')).toMatchObject({ status: 'completed' });
  // The last word of the prompt picks the failure.
  await send('失败 provider_quota', 'cr_1');
  await clock.advance(5000);
  expect([read().terminal?.reason, read().items.at(-1)?.message['error']]).toMatchObject(['error', { fennErrorType: 'provider_quota' }]);
  expect(await send('/retry', 'cr_2')).toMatchObject({ status: 'accepted' });
  await clock.advance(30_000);
  // The second try runs without a user message of its own, so the list still holds only the prompt
  // that failed.
  expect([read().terminal?.reason, prompts()]).toEqual(['completed', ['失败 provider_quota']]);
});

it('hides a session that was made ahead until it is asked for in earnest', async () => {
  const { phone } = await openSession();
  // Both calls use the same request id, and prepared is sent only when true. The second call
  // therefore asks for the same session in earnest and gets its id back instead of a new session.
  const create = async (prepared?: true) =>
    (await phone.ask('POST', '/agent/sessions', { directory: '/tmp', clientRequestId: 'cr2_a', ...(prepared && { prepared }) })).value as {
      readonly id: string;
    };
  const listed = async () => JSON.stringify((await phone.ask('GET', '/agent/sessions?workspace=all&limit=5')).value);
  const { id } = await create(true);
  expect(await listed()).not.toContain(id);
  expect((await create()).id).toBe(id);
  expect(await listed()).toContain(id);
  expect((await phone.ask('GET', '/agent/sessions/requests/cr2_a')).value).toMatchObject({ status: 'accepted', sessionId: id });
});
