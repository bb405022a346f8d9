import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { rowOf } from '../../sandbox/engine/sessions/session';
import { pickUpPhone } from '../../sandbox/hand-phone';
import { createWorld } from '../../sandbox/world';
import { decodeMobileBootstrap } from '../../shared/agent-contract/mobile-sync/bootstrap';
import { decodeMobileMessages } from '../../shared/agent-contract/mobile-sync/messages';
import { decodeMobileSessions } from '../../shared/agent-contract/mobile-sync/sessions';
import { applyListReply, type CachedList } from '../../src/features/control-plane/realtime/model/sync-cache/apply-list-reply';
import {
  materializeAuxReply,
  type GlobalAuxRecord,
} from '../../src/features/control-plane/realtime/model/sync-cache/materialize-aux-reply';
import {
  materializeWindowReply,
  type CachedWindow,
} from '../../src/features/control-plane/realtime/model/sync-cache/materialize-window-reply';
import { MobileSyncCacheMiss } from '../../src/features/control-plane/realtime/model/sync-cache/mobile-sync-cache-miss';
import { createDice } from '../dice';

/** Lets a computer work, and reads what has changed again and again. */
async function play(seed: number): Promise<void> {
  const { random, pick, upTo } = createDice(seed);
  const clock = createManualClock();
  const world = createWorld({ clock, random });
  const phone = await pickUpPhone(world, 'pc-studio');
  const { engine } = world.computer('pc-studio');
  const active = pick(engine.sessions.all().filter(({ busy }) => !busy)).id;
  let global: GlobalAuxRecord | undefined;
  let list: CachedList | undefined;
  let window: CachedWindow | undefined;

  const ask = async <Reply>(path: string, query: Readonly<Record<string, string | undefined>>, decode: (value: unknown) => Reply) => {
    const given = Object.entries(query).filter((entry): entry is [string, string] => entry[1] !== undefined);
    const { value } = await phone.ask('GET', `${path}?${new URLSearchParams(given).toString()}`);
    return decode(value);
  };
  /** A copy that cannot take the reply in is read from nothing. */
  const renew = async <Copy>(copy: Copy | undefined, read: (copy: Copy | undefined) => Promise<Copy>): Promise<Copy> => {
    try {
      return await read(copy);
    } catch (error) {
      // Only another run of the engine may leave a copy behind.
      if (!(error instanceof MobileSyncCacheMiss) || error.reason !== 'owner' || copy === undefined) throw error;
      global = undefined;
      return read(undefined);
    }
  };

  for (let round = 0; round < 40; round++) {
    const { sync } = await ask('/agent/settings', { profile: 'mobile-bootstrap-v1', activeSessionId: active }, decodeMobileBootstrap);
    const common = () => ({ cutId: sync.readCut.id, knownGlobalAuxVersion: global?.contentVersion });
    const complete = <Reply extends Parameters<typeof materializeAuxReply>[1]>(reply: Reply) => {
      const materialized = materializeAuxReply(global, reply);
      global = materialized.global ?? global;
      return { ...reply, aux: materialized.aux };
    };
    const limit = String(pick([3, 20, 50]));
    list = await renew(list, async (known) => {
      let copy = known;
      let cursor: string | undefined;
      do {
        const query = { profile: 'mobile-list-v1', limit, cursor, knownVersion: known?.contentVersion, ...common() };
        const reply = await ask('/agent/sessions', query, decodeMobileSessions);
        copy = applyListReply(copy, complete(reply));
        cursor = reply.status === 'notModified' ? undefined : reply.nextCursor;
      } while (cursor !== undefined);
      return copy;
    });
    const readWindow = async (known: CachedWindow | undefined) => {
      const query = { profile: 'mobile-window-v1', limit: '20', knownVersion: known?.contentVersion, ...common() };
      return materializeWindowReply(known, complete(await ask(`/agent/sessions/${active}/messages`, query, decodeMobileMessages)), {
        limit: 20,
      });
    };
    window = await renew(window, readWindow);
    const { tombstones: _, ...fresh } = await readWindow(undefined);

    const rows = engine.sessions.all().map(rowOf);
    expect(new Map(list.sessions.map((row) => [row.id, row]))).toEqual(new Map(rows.map((row) => [row.id, row])));
    expect(list.aux).toMatchObject({ permissions: engine.interactions.permissions(), questions: engine.interactions.questions() });
    expect(window).toMatchObject(fresh);

    const others = rows.filter(({ id, status }) => id !== active && status === 'idle');
    if (random() < 0.6)
      await phone.ask('POST', `/agent/sessions/${pick([active, pick(others).id])}/prompt`, {
        text: '测试一下首页',
        clientRequestId: `r${round}`,
      });
    if (random() < 0.3) await phone.ask('PATCH', `/agent/sessions/${pick(others).id}`, { title: `第 ${round} 轮` });
    if (random() < 0.3) await phone.ask('DELETE', `/agent/sessions/${pick(others).id}`);
    if (random() < 0.05) engine.restart();
    await clock.advance(upTo(4999));
  }
}

it.each([1, 2, 3, 4])('holds the same list and messages as the computer, whatever it was sent of them (seed %i)', play);
