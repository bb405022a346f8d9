import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom, type Random } from '../../lib/random';
import { canonicalUserMessageId } from '../../lib/sha256';
import type { Session } from '../../sandbox/engine/sessions/session';
import type { EngineEvent } from '../../src/features/control-plane/sessions/model/projection/apply-envelope';
import {
  addOptimisticUser,
  bindOptimisticUser,
  markOptimisticUnconfirmed,
  type OptimisticUser,
} from '../../src/features/control-plane/sessions/model/projection/optimistic-user';
import type { SessionProjection } from '../../src/features/control-plane/sessions/model/projection/session-projection';
import { projectChatRows } from '../../src/features/control-plane/sessions/model/rows/project-chat-rows';
import { EMPTY_ROW_CACHE } from '../../src/features/control-plane/sessions/model/rows/row-cache';
import { createLoneSession, type Reading } from '../scenarios/player/lone-session';
import { createPhone, type Phone } from '../scenarios/player/phone';
import { textOfRow } from '../scenarios/player/picture';

/** One change of the session, with the events that told of it. */
interface Change {
  readonly events: EngineEvent[];
  readonly at: number;
  /** The session as it was before. */
  readonly session: Session;
  readonly read: () => Reading;
}

/** Sent by this phone just before a change. */
interface Prompt {
  readonly before: number;
  readonly bubble: OptimisticUser & { readonly expectedMessageId: string };
}

/** A long afternoon: tools, todos, subagents, questions, queued and steering prompts, a failure, an interruption and a restart. */
async function record(isOld: boolean) {
  const clock = createManualClock();
  const changes: Change[] = [];
  const computer = createLoneSession({
    clock,
    isOld,
    hear(event, session) {
      const last = changes.at(-1);
      if (last?.session === session) last.events.push(event);
      else {
        const boot = computer.boot();
        changes.push({ events: [event], at: clock.wall(), session, read: () => computer.reading(session, boot) });
      }
    },
  });
  const prompts: Prompt[] = [];
  const send = async (text: string, ms: number, queue?: string) => {
    const localId = `r${prompts.length}`;
    const expectedMessageId = canonicalUserMessageId(computer.id, localId);
    prompts.push({ before: changes.length, bubble: { localId, text, ts: clock.wall(), expectedMessageId } });
    computer.turns.send(computer.id, { text, clientRequestId: localId, ...(queue === undefined ? {} : { queue }) });
    await clock.advance(ms);
  };
  await send('测试一下首页', 900);
  await send('也一起看看购物车', 600);
  await send('先看图片', 20_000, 'steer');
  await send('问我', 4000);
  computer.answer({
    answers: [
      { id: 'when', selectedOptions: ['现在'] },
      { id: 'who', selectedOptions: ['客服', '仓库'] },
    ],
  });
  await clock.advance(9000);
  await send('再改一处', 700);
  await send('这一条会丢', 300);
  computer.restart();
  await send('失败', 5000);
  await send('分头去查，一起做', 1500);
  computer.turns.stop(computer.id, 'stop');
  await clock.advance(1000);
  await send('写一个表格', 30_000);
  // While an old engine is busy, the status line tells of what is being sent.
  return { changes, prompts: isOld ? [] : prompts, last: computer.reading(), at: clock.wall() };
}

type Recording = Awaited<ReturnType<typeof record>>;

/** Whether the app would read the session by itself. */
const needsSync = ({ expectsView, canonicalView }: SessionProjection) => canonicalView?.needsSync ?? expectsView === true;

const isOfView = ({ type }: EngineEvent) => type.startsWith('session.view');

/** Sends what is due and lets answers to earlier prompts come or fail to come. From then on, each prompt shows and shows once. */
function playPrompts(phone: Phone, prompts: readonly Prompt[], index: number, random: Random): void {
  for (const { before, bubble } of prompts) {
    const { localId, expectedMessageId } = bubble;
    if (before === index) phone.change((projection) => addOptimisticUser(projection, bubble));
    else if (before > index || random() > 0.1) continue;
    else if (random() < 0.8) phone.change((projection) => bindOptimisticUser(projection, localId, expectedMessageId));
    else phone.change((projection) => markOptimisticUnconfirmed(projection, localId));
  }
  const sent = prompts.filter(({ before }) => before <= index).map(({ bubble }) => bubble.text);
  const shown = phone.rows().filter(({ kind }) => kind === 'user' || kind === 'held');
  const texts = shown.map((row) => textOfRow(row).replace(/ \(\w+\)$/, ''));
  expect(texts.filter((text) => sent.includes(text)).sort()).toEqual(sent.sort());
}

/** Plays the recording as a bad line would: what the phone shows in the end must not depend on it. */
function replay({ changes, prompts, last, at: end }: Recording, seed: number): void {
  const random = createSeededRandom(seed);
  const rate = (most: number) => (random() < 0.3 ? 0 : random() * most);
  const [lost, late, repeated, refreshed, cut] = [rate(0.2), rate(0.2), rate(0.3), rate(0.05), rate(0.03)];
  let now = changes[0]?.at ?? 0;
  const phone = createPhone({ wall: () => now });
  const heard: EngineEvent[] = [];
  const delayed: EngineEvent[] = [];
  let silence = 0;
  let missesSomething = lost > 0;

  const look = () => {
    const rows = phone.rows();
    expect(new Set(rows.map(({ id }) => id)).size).toBe(rows.length);
    // What was kept from earlier looks must not show.
    expect(rows).toEqual(projectChatRows(phone.projection, EMPTY_ROW_CACHE).rows);
  };

  for (const [index, { events, at, read }] of changes.entries()) {
    now = at;
    playPrompts(phone, prompts, index, random);
    if (silence === 0 && random() < cut) silence = Math.ceil(random() * 40);
    if (silence > 0) {
      if (--silence > 0) continue;
      // Whoever comes back reads the session first.
      phone.read(read());
    }
    if (random() < refreshed || (needsSync(phone.projection) && random() < 0.3)) {
      // A reply may have been on its way for a while; what it undid shows again with the next one.
      const age = Math.min(index, Math.floor(random() * 6));
      phone.read((changes[index - age]?.read ?? read)());
      missesSomething ||= age > 0;
    }
    for (const event of events) {
      if (!isOfView(event)) {
        // These come once and in order: whoever reads the stream sees to that.
        phone.hear(event);
        continue;
      }
      heard.push(event);
      if (random() < lost) continue;
      if (random() < late) delayed.push(event);
      else phone.hear(event);
      if (random() < repeated) phone.hear(heard[Math.floor(random() * heard.length)] ?? event);
      if (random() < 0.3) phone.hear(delayed.shift() ?? event);
    }
    if (random() < 0.1) look();
  }
  now = end;
  for (const event of delayed) phone.hear(event);
  if (missesSomething || silence > 0 || needsSync(phone.projection)) phone.read(last);
  look();
  const fresh = createPhone({ wall: () => end });
  for (const { bubble } of prompts) fresh.change((projection) => addOptimisticUser(projection, bubble));
  fresh.read(last);
  expect(phone.rows()).toEqual(fresh.rows());
  expect(phone.tailStatus()).toEqual(fresh.tailStatus());
}

const seeds = Array.from({ length: Number(process.env['SEEDS'] ?? 40) }, (_, index) => index + 1);

it.each([
  ['a view', false],
  ['single messages', true],
])('shows the same session in the end, whatever the line did, when the engine tells of %s', async (_name, isOld) => {
  const recording = await record(isOld);
  expect(recording.changes.length).toBeGreaterThan(100);
  for (const seed of seeds) {
    try {
      replay(recording, seed);
    } catch (error) {
      throw new Error(`seed ${seed}`, { cause: error });
    }
  }
});

/** The same value with something in it replaced by what nobody expects there. */
function damaged(value: unknown, random: Random): unknown {
  const odd = [null, undefined, 0, -1, NaN, '', 'text', true, [], {}, [null], { id: 7 }];
  if (random() < 0.04) return odd[Math.floor(random() * odd.length)];
  if (Array.isArray(value)) return value.map((entry) => damaged(entry, random));
  if (typeof value !== 'object' || value === null) return value;
  return damagedFields(value, random);
}

const damagedFields = (value: object, random: Random): object =>
  Object.fromEntries(Object.entries(value).map(([name, entry]) => [random() < 0.01 ? '__proto__' : name, damaged(entry, random)]));

it.each([false, true])('shows something of whatever arrives (old engine: %s)', async (isOld) => {
  const { changes, at } = await record(isOld);
  for (const seed of seeds) {
    const random = createSeededRandom(seed);
    const phone = createPhone({ wall: () => at });
    const play = () => {
      for (const { events, read } of changes) {
        const { page, queue } = read();
        if (random() < 0.1) phone.read({ page: damagedFields(page, random), queue: damagedFields(queue, random) });
        for (const event of events) phone.hear({ ...event, data: damaged(event.data, random) });
        if (random() < 0.2) phone.look();
      }
    };
    expect(play, `seed ${seed}`).not.toThrow();
  }
});
