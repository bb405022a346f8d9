// Runs in a page: opens sessions that were kept, on the browser's own storage and without a computer.
import { actionsOf } from '../../../src/features/control-plane/runtime/actions';
import type { Core } from '../../../src/features/control-plane/runtime/core';
import { createOrvoRuntime } from '../../../src/features/control-plane/runtime/create-runtime';
import { createServices, type Services } from '../../../src/features/control-plane/runtime/services';
import { applyHistoryPage } from '../../../src/features/control-plane/sessions/model/projection/history-page';
import { createLiveProjection } from '../../../src/features/control-plane/sessions/model/projection/session-projection';
import { cachedSession } from '../../../src/features/control-plane/sessions/model/saved-page';
import { createDisplaySnapshots } from '../../../src/features/control-plane/storage/display-snapshots';
import { sessionSelection } from '../../../src/features/control-plane/storage/model/checkpoint-selections';
import { clock } from '../../../src/platform/clock';
import { contentCache } from '../../../src/platform/content-cache';
import { connectedSeed } from '../../core';
import { createMemoryRuntime } from '../../memory-runtime';

/** Two messages in turn, and five calls in every answer. */
function longPage(id: string, length: number) {
  // Filled as a side effect while the items are built; each entry is tied to its message part by
  // toolCallId.
  const tools: object[] = [];
  const items = Array.from({ length }, (_, ordinal) => {
    const messageId = `${id}-${ordinal}`;
    // Even ordinals are the user's and have no calls, odd ones are answers with five: a length of
    // 4 gives two answers and ten tools.
    const calls = Array.from({ length: ordinal % 2 === 0 ? 0 : 5 }, (__, call) => `${messageId}-${call}`);
    tools.push(
      ...calls.map((toolCallId) => ({ toolCallId, messageId, tool: 'read', title: 'src/app.ts', status: 'success', startedAt: ordinal })),
    );
    // A question repeats the five-character phrase 10 times and an answer 200 times, so about 50
    // against 1000 characters.
    const said = { id: 'p', kind: 'text', text: `第 ${ordinal} 句。${'说来话长。'.repeat(ordinal % 2 === 0 ? 10 : 200)}` };
    const parts = [said, ...calls.map((toolCallId) => ({ id: `p_${toolCallId}`, kind: 'tool', toolCallId }))];
    const role = ordinal % 2 === 0 ? 'user' : 'assistant';
    return { ordinal, contentVersion: 1, streaming: false, message: { id: messageId, sessionId: id, role, createdAt: ordinal, parts } };
  });
  const view = { version: 1, kind: 'snapshot', boot: 'b', epoch: id, revision: 1, busy: false, queue: [], receipts: {}, items };
  return { messages: [], tools, view };
}

function start() {
  const snapshots = createDisplaySnapshots({ contentCache, clock, random: Math.random, nativeProofs: null, buildStamp: 'bench' });
  // Filled from inside the services callback, which is the one place where the core and its
  // services can be caught.
  const made: { core?: Core; services?: Services } = {};
  // Without a token and in the error state, so what gets shown has to come from storage.
  const seed = { ...connectedSeed, accessToken: null, connectionState: 'error' } as const;
  const runtime = createOrvoRuntime(createMemoryRuntime(undefined, { snapshots }).deps, seed, {
    services(core) {
      const services = createServices(core);
      Object.assign(made, { core, services });
      return actionsOf(services);
    },
  });
  runtime.start();
  const { core, services } = made;
  // Fails at once if the callback has not run by now, rather than later with an undefined service.
  if (core === undefined || services === undefined) throw new Error('no services');
  return { runtime, core, services };
}

/** How long the app has after a measurement for what it left for later. */
const PAUSE_MS = 20;

/** Keeps as many sessions as there are rounds, and one that warms up both sides. */
async function keepSessions(messages: number, rounds: number) {
  // Three rounds give s0 to s3, where s0 is the warm-up that measureOpening leaves out.
  const ids = Array.from({ length: rounds + 1 }, (_, at) => `s${at}`);
  const first = start();
  const owner = first.core.cacheOwner() ?? '';
  const sessions = ids.map((id) => cachedSession(applyHistoryPage(createLiveProjection(), longPage(id, messages), 0, 4), {}));
  await first.services.checkpoints.commit(
    owner,
    ids.map((id, at) => ({ ...sessionSelection(id, owner), data: sessions[at] })),
  );
  // This runtime ends here; measureOpening starts a new one that shares only the content cache
  // with it, so the sessions must be committed before.
  first.runtime.dispose();
  return { ids, owner, bytes: JSON.stringify(sessions[0]).length };
}

/**
 * Milliseconds until the rows of a kept session stand in the store, and until its record alone is read and proven: one after the
 * other for each session, with either first in turn.
 */
async function measureOpening({ ids, owner }: Awaited<ReturnType<typeof keepSessions>>) {
  const { runtime, services } = start();
  const timed = async (work: () => Promise<unknown>) => {
    const before = performance.now();
    await work();
    // The time is taken before the clearing and the pause, so neither counts.
    const took = performance.now() - before;
    // Rows left from this session could otherwise end the next opening before its own rows arrive.
    await runtime.actions.setActiveSession(null);
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    return took;
  };
  const read = (id: string) => timed(() => services.checkpoints.load(owner, sessionSelection(id, owner)));
  const open = (id: string) =>
    timed(async () => {
      const shown = new Promise<void>((resolve) => {
        // Subscribed before the session is chosen, so that the first change with rows cannot slip
        // by. Changes with no rows are passed over.
        const stop = runtime.subscribe(({ activeSessionRows }) => {
          if (activeSessionRows.length === 0) return;
          stop();
          resolve();
        });
      });
      // Not awaited, because the measurement ends when rows stand in the store, not when the
      // action has finished.
      void runtime.actions.setActiveSession(id);
      await shown;
    });
  const took = { open: [] as number[], read: [] as number[] };
  for (const [round, id] of ids.entries()) {
    // Even rounds read first and odd ones open first, so that neither side always profits from
    // what the other has just warmed up.
    const early = round % 2 === 0 ? await read(id) : undefined;
    const opened = await open(id);
    // Reads now only if the round did not begin with it; each session is read exactly once either
    // way.
    const alone = early ?? (await read(id));
    // The warm-up round is run in full but dropped. The two lists stay in step: the same index
    // means the same session.
    if (round === 0) continue;
    took.open.push(opened);
    took.read.push(alone);
  }
  runtime.dispose();
  return took;
}

export const openPage = { keepSessions, measureOpening };
// Names inside a module are not visible to scripts outside it, so the functions are put on the
// global object to be called from there.
Object.assign(globalThis, openPage);
