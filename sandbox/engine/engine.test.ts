/*
 * Runs simulated computers against the decoders that the app uses, so that a reply breaking the
 * contract fails in the decoder. Each test gets its own world from phoneAt, with a manual clock
 * and a seeded random source: nothing that waits on the clock moves until the test advances it,
 * and the same seed gives the same course. Requests go through the phone, while expectations often
 * look straight into the engine behind it. Covered are windows and diffs of mobile sync, event
 * streams and replay, the routes the app calls, and computers of earlier generations.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { decodeMobileBootstrap } from '../../shared/agent-contract/mobile-sync/bootstrap';
import { decodeMobileModels, decodeMobileProviders } from '../../shared/agent-contract/mobile-sync/catalog';
import { decodeMobileMessages, type MobileMessagesReply } from '../../shared/agent-contract/mobile-sync/messages';
import { decodeMobileSessions } from '../../shared/agent-contract/mobile-sync/sessions';
import type { MobileViewItem } from '../../shared/agent-contract/mobile-sync/view';
import { buildOperation, type Operation } from '../../shared/agent-contract/operations';
import { isPromptAcceptance } from '../../shared/agent-contract/prompt-acceptance';
import { decodeSessionListPage } from '../../shared/agent-contract/session-list-page';
import { decodeWorkBatch } from '../../shared/agent-contract/work-batch';
import { pickUpPhone } from '../hand-phone';
import { createWorld } from '../world';
import type { Session } from './sessions/session';

/**
 * The phone and the engine belong to the same world, so what is asked by phone can be checked in
 * the engine's sessions. read passes the reply's value to a decoder without looking at the status,
 * so an error reply has to fail in the decoder.
 */
async function phoneAt(computer: string, seed = 3) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(seed) });
  const phone = await pickUpPhone(world, computer);
  const read = async <T>(path: string, decode: (value: unknown) => T): Promise<T> => decode((await phone.ask('GET', path)).value);
  return { clock, world, phone, read, engine: world.computer(computer).engine };
}

/**
 * Throws when nothing fits, so a change in the seeded sessions shows up here and not as a puzzling
 * failure further on.
 */
function pick(sessions: readonly Session[], wanted: (session: Session) => boolean = () => true): Session {
  const found = sessions.find(wanted);
  if (found === undefined) throw new Error('no such session');
  return found;
}

const idsOf = (items: readonly MobileViewItem[]) => items.map(({ message }) => message.id);

/** What a phone holds after a reply: the changes laid over what it held before. */
function held(before: readonly MobileViewItem[], reply: MobileMessagesReply): readonly MobileViewItem[] {
  if (reply.status === 'notModified') return before;
  // Any other full reply replaces what was held, so before is ignored.
  if (reply.status !== 'diff') return reply.page.view.items;
  const { changes, window } = reply;
  const items = new Map(before.map((item) => [item.message.id, item]));
  // Removals come first, so an item that is both removed and sent again stays.
  for (const id of changes.removed) items.delete(id);
  for (const item of changes.items) items.set(item.message.id, item);
  // The window is cut by ordinal with its end left out: from 10 to 60 keeps 10 and 59 and drops 9
  // and 60. Sorting is needed because a map keeps insertion order, which puts new items last.
  return [...items.values()].filter(({ ordinal }) => ordinal >= window.from && ordinal < window.to).sort((a, b) => a.ordinal - b.ordinal);
}

describe('the engine', () => {
  it('answers every read of mobile sync by its contract, and sends only what changed since', async () => {
    const { clock, phone, read, engine } = await phoneAt('pc-studio');
    // More than 100 items, so that a window of 50 can't hold them all and the diff has to deal
    // with its edges.
    const idle = pick(engine.sessions.all(), ({ items, busy }) => !busy && items.length > 100);
    // A second idle session to be deleted later, while the first one goes on.
    const other = pick(engine.sessions.all(), ({ id, busy }) => !busy && id !== idle.id);
    // ses_gone stands for a session the phone still tracks but the computer doesn't have; it must
    // come back with exists false.
    const tracked = encodeURIComponent(JSON.stringify([idle.id, 'ses_gone']));
    const start = (anchor = '') =>
      read(
        `/agent/settings?profile=mobile-bootstrap-v1&workspace=all&activeSessionId=${idle.id}&trackedIds=${tracked}${anchor}`,
        decodeMobileBootstrap,
      );
    // An empty knownVersion asks for the full window; with a version, the reply may be notModified
    // or a diff.
    const windowAt = (cutId: string, known = '') =>
      read(
        `/agent/sessions/${idle.id}/messages?profile=mobile-window-v1&limit=50&cutId=${cutId}&knownVersion=${known}`,
        decodeMobileMessages,
      );
    const listAt = (cutId: string, rest: string) =>
      read(`/agent/sessions?profile=mobile-list-v1&workspace=all&limit=50&cutId=${cutId}${rest}`, decodeMobileSessions);

    const first = await start();
    expect(first.sync.tracked.map(({ exists }) => exists)).toEqual([true, false]);
    // The versions announced in the bootstrap must equal those of the lists themselves, or a phone
    // comparing them would fetch again for nothing.
    expect((await read('/agent/models?profile=mobile-catalog-v1', decodeMobileModels)).contentVersion).toBe(first.contentHead.models);
    expect((await read('/agent/providers?profile=mobile-catalog-v1', decodeMobileProviders)).contentVersion).toBe(
      first.contentHead.providers,
    );
    // The cut names one moment of the computer's state. Window and list are read with it, so that
    // they fit together.
    const cut = first.sync.readCut.id;
    const window = await windowAt(cut);
    expect(window.contentVersion).toBe(first.sync.active?.contentVersion);
    expect(await windowAt(cut, window.contentVersion)).toMatchObject({ status: 'notModified' });
    const list = await listAt(cut, '');
    expect(list).toMatchObject({ status: 'snapshot', complete: false, contentVersion: first.contentHead.sessions });

    // One session grows and another disappears, giving the list diff below both an upsert and a
    // removal. The minute after that lets the reply to the prompt run.
    await phone.ask('POST', `/agent/sessions/${idle.id}/prompt`, { text: '再来一款灯笼', clientRequestId: 'cr_1' });
    await phone.ask('DELETE', `/agent/sessions/${other.id}`);
    await clock.advance(60_000);

    // The old cut still answers the old window, although the session has moved on.
    expect(await windowAt(cut)).toEqual(window);
    const second = await start();
    // Reads the new cut twice, once as a diff from the old version and once whole. The diff laid
    // over the old window must give exactly the whole one.
    const changed = await windowAt(second.sync.readCut.id, window.contentVersion);
    const whole = await windowAt(second.sync.readCut.id);
    expect(changed.status).toBe('diff');
    expect(held(held([], window), changed)).toEqual(held([], whole));
    expect(await listAt(second.sync.readCut.id, `&knownVersion=${list.contentVersion}`)).toMatchObject({
      status: 'diff',
      removed: [other.id],
      upserts: [{ id: idle.id }],
    });

    // Anchoring at the first item of the old window moves the active window away from the end, so
    // the reply also carries a tail window, which has no anchor.
    const anchored = await start(`&limit=50&anchor=${idsOf(held([], window))[0]}`);
    expect(anchored.sync.active).toMatchObject({ window: { limit: 50 }, tail: { window: { anchor: null } } });
    // An anchor that no longer exists doesn't fail the bootstrap; the reply gives the reason for
    // the reset.
    expect((await start('&anchor=gone')).sync.active?.resetReason).toBe('anchor_stale');

    // A restart forgets the cuts, so the one from the start is now refused as stale.
    engine.restart();
    expect((await phone.ask('GET', `/agent/sessions?profile=mobile-list-v1&cutId=${cut}`)).value).toEqual({
      error: { code: 'mobile.cut_stale' },
    });
    // The cursors are an encoded {}: a phone that knows nothing gets 20 sessions and word that
    // there are more.
    const history = await read('/agent/sessions?profile=mobile-work-batch-v1&cursors=%7B%7D', decodeWorkBatch);
    expect(history).toMatchObject({ more: true, sessions: { length: 20 } });

    // Asks for one session, with the cursor the phone holds for it. The three uses below cover no
    // cursor, a current one and one left behind.
    const alignOne = async (cursors: object) => {
      const query = `sessionId=${idle.id}&cursors=${encodeURIComponent(JSON.stringify(cursors))}`;
      return (await read(`/agent/sessions?profile=mobile-work-batch-v1&${query}`, decodeWorkBatch)).sessions;
    };
    const [aligned] = await alignOne({});
    expect(aligned).toMatchObject({ reset: true, messages: { length: 50 } });
    // With a cursor that is up to date the session is left out altogether, not sent empty.
    expect(await alignOne({ [idle.id]: aligned?.cursor })).toEqual([]);
    await phone.ask('POST', `/agent/sessions/${idle.id}/prompt`, { text: '最后一款' });
    await clock.advance(60_000);
    const [since] = await alignOne({ [idle.id]: aligned?.cursor });
    // The old cursor is still good, so the messages continue from it, and the first is the prompt
    // sent since.
    expect(since?.reset).toBe(false);
    expect(since?.messages[0]).toMatchObject({ role: 'user', preview: '最后一款' });
  });

  it('tells a phone what it missed, and nothing twice, until its computer falls asleep', async () => {
    const { clock, world, phone, engine } = await phoneAt('pc-studio');
    const session = pick(engine.sessions.all(), ({ busy }) => !busy);
    const listener = new AbortController();
    const heard: Record<string, unknown>[] = [];
    const listen = async (query: string) => {
      for await (const event of phone.events(query, listener.signal)) heard.push(event);
    };
    // Not awaited, since the stream runs alongside the test. The catch swallows the error that
    // aborting may raise.
    const live = listen(`profile=mobile-sync-v1&activeSessionId=${session.id}`).catch(() => undefined);
    await clock.advance(10);
    // The first event gives the boot and the number from which the replay below starts, so it must
    // be read before any prompt is sent.
    const [{ boot, seq }] = heard as [{ boot: string; seq: number }];

    const path = `/agent/sessions/${session.id}/prompt`;
    const sent = await phone.ask('POST', path, { text: '修好它', clientRequestId: 'cr_2' });
    expect(isPromptAcceptance(sent.value)).toBe(true);
    // The same clientRequestId gets the same acceptance, so a phone can repeat a request whose
    // answer was lost. The queue position 0 of the next prompt shows that the repeat wasn't
    // queued.
    expect((await phone.ask('POST', path, { text: '修好它', clientRequestId: 'cr_2' })).value).toEqual(sent.value);
    expect((await phone.ask('POST', path, { text: '然后提交', clientRequestId: 'cr_3' })).value).toMatchObject({
      status: 'queued',
      position: 0,
    });
    // Long enough for both prompts: afterwards the session is idle and its queue is empty.
    await clock.advance(120_000);
    listener.abort();
    await live;

    // Baselines and heartbeats are left out of the check that no number comes twice.
    const numbered = heard.filter(({ baseline, type }) => baseline !== true && type !== 'server.heartbeat');
    expect(new Set(numbered.map(({ seq }) => seq)).size).toBe(numbered.length);
    expect(engine.sessions.get(session.id)).toMatchObject({ busy: false, queue: [], terminal: { reason: 'completed' } });

    const replayed: Record<string, unknown>[] = [];
    const replay = async () => {
      const query = `profile=mobile-sync-v1&lastSeq=${seq}&boot=${boot}&activeSessionId=${session.id}`;
      for await (const event of phone.events(query, new AbortController().signal)) replayed.push(event);
    };
    const second = replay();
    // The rejection may come before the expectation below is attached. This handler keeps it from
    // counting as unhandled, and second itself still rejects.
    second.catch(() => undefined);
    await clock.advance(10);
    // This signal is never aborted, so it is the computer going off that ends the stream, as a
    // TypeError like that of a failed fetch.
    world.computer('pc-studio').power.turn(false);
    await expect(second).rejects.toThrow(TypeError);
    expect((await phone.ask('GET', path)).status).toBe(503);
    const said = (events: readonly Record<string, unknown>[]) => events.filter(({ type }) => String(type).startsWith('session.view'));
    // Just the session.view events are compared: replayed from the first number, they must equal
    // those heard live, in content and order.
    expect(said(replayed)).toEqual(said(heard));
  });

  it('knows every call that the app makes', async () => {
    const { world } = await phoneAt('pc-studio');
    const phone = await pickUpPhone(world, 'pc-studio', 'lan');
    // The ids are taken from the app's own sources, so a call added there is checked here without
    // touching this test.
    const calls = new URL('../../src/features/control-plane/clients/calls/', import.meta.url);
    const sources = readdirSync(calls).map((file) => readFileSync(new URL(file, calls), 'utf8'));
    const ids = new Set(sources.join('').match(/(?<=')(agentApi|pcRuntimeClient)\.\w+(?=')/g));
    // Guards the pattern above: if it stopped matching, the loop would have nothing to check and
    // the test would pass.
    expect(ids.size).toBeGreaterThan(90);

    const build = buildOperation as (id: string, params: object, body: object) => Operation;
    // These two calls pass on a path of their own, which needs a real value to reach a route; the
    // others make do with /.
    const paths: Readonly<Record<string, string>> = {
      'pcRuntimeClient.callDaemonProxy': 'session/current',
      'pcRuntimeClient.callFriendsBridge': 'chat/me',
    };
    const unknown: string[] = [];
    for (const id of ids) {
      const { service, method, encodedPath } = build(id, { path: paths[id] ?? '/', isGet: true }, {});
      if (service !== 'engine') continue;
      const { value } = await phone.ask(method, encodedPath, method === 'GET' ? undefined : {});
      // Looks for the plain string not_found, the answer for an unknown route. The calls carry no
      // useful input, so other errors are expected and don't count.
      if ((value as { readonly error?: unknown } | undefined)?.error === 'not_found') unknown.push(`${id}: ${method} ${encodedPath}`);
    }
    // Collected first and compared at the end, so one failure names all the unknown calls.
    expect(unknown).toEqual([]);
  });

  it('of an earlier version sends all facts with every reply', async () => {
    const { world, phone, read, engine } = await phoneAt('pc-study');
    world.computer('pc-study').power.turn(true);
    const { id } = pick(engine.sessions.all());
    const { contentHead, sync } = await read(`/agent/settings?profile=mobile-bootstrap-v1&activeSessionId=${id}`, decodeMobileBootstrap);
    // This computer has no version for the shared facts, so a phone couldn't tell whether they
    // changed; they come with the messages instead, as aux.
    expect(contentHead.globalAux).toBeUndefined();
    const path = `/agent/sessions/${id}/messages?profile=mobile-window-v1&cutId=${sync.readCut.id}`;
    expect((await read(path, decodeMobileMessages)).aux).toMatchObject({ statuses: {}, permissions: [], todo: {}, queue: {} });
    expect(await phone.ask('GET', '/agent/ext/market/discover')).toMatchObject({ status: 404 });
  });

  it('does the same for the same seed', async () => {
    // Builds a new world each time, so runs share nothing but the seed.
    const afterTurn = async (seed: number) => {
      const { clock, phone, engine } = await phoneAt('pc-studio', seed);
      const session = pick(engine.sessions.all(), ({ busy }) => !busy);
      await phone.ask('POST', `/agent/sessions/${session.id}/prompt`, { text: '分头去查，一起' });
      await clock.advance(60_000);
      return engine.sessions.get(session.id);
    };
    expect(await afterTurn(3)).toEqual(await afterTurn(3));
    // Without this, the line above would also pass if the seed had no effect at all.
    expect(await afterTurn(3)).not.toEqual(await afterTurn(4));
  });

  // Each row gives a computer, its generation and the number of different workspaces among its
  // sessions.
  it.each([
    ['pc-attic', 'old', 4],
    ['pc-nordlicht', 'middle', 2],
  ])('on %s speaks as a %s one', async (computer, generation, workspaces) => {
    const { clock, phone, engine, read } = await phoneAt(computer);
    // Shows that settings without the sync fields are what the decoder rejects; the next line
    // expects that same error from the computer's real answer.
    expect(() => decodeMobileBootstrap({ display: {} })).toThrow('mobile_sync_unsupported');
    await expect(read('/agent/settings?profile=mobile-bootstrap-v1', decodeMobileBootstrap)).rejects.toThrow('mobile_sync_unsupported');
    const page = await read('/agent/sessions?workspace=all&limit=50', decodeSessionListPage);
    expect(page).toMatchObject({ sessions: { length: 50 }, nextCursor: '50' });
    expect(new Set(engine.sessions.all().map(({ workspace }) => workspace)).size).toBe(workspaces);

    const session = pick(engine.sessions.all());
    const messages = (await phone.ask('GET', `/agent/sessions/${session.id}/messages?profile=mobile-slim&view=1&limit=2`)).value;
    // Both are asked with view=1, but the old generation leaves the view out and does not refuse.
    expect('view' in (messages as object)).toBe(generation === 'middle');

    const listener = new AbortController();
    const types = new Set<unknown>();
    const listen = async () => {
      for await (const { type } of phone.events('profile=mobile-slim', listener.signal)) types.add(type);
    };
    const live = listen().catch(() => undefined);
    await phone.ask('POST', `/agent/sessions/${session.id}/prompt`, { text: 'go on' });
    await clock.advance(30_000);
    listener.abort();
    await live;
    // Both generations stream message.delta; the view deltas come from the middle one alone.
    expect([types.has('message.delta'), types.has('session.view.delta')]).toEqual([true, generation === 'middle']);
  });
});
