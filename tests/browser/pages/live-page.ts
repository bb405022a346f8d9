// Runs in a page: follows an answer that streams into a long session, as the app does and as plainly as it can be done.
import { createParser } from 'eventsource-parser';
import { fieldsOf } from '../../../lib/json';
import type { ManualClock } from '../../../lib/manual-clock';
import { createDefaultRuntimeHost } from '../../../src/features/control-plane/runtime/host';
import { applyEnvelope, type EngineEvent } from '../../../src/features/control-plane/sessions/model/projection/apply-envelope';
import { applyHistoryPage } from '../../../src/features/control-plane/sessions/model/projection/history-page';
import { createLiveProjection } from '../../../src/features/control-plane/sessions/model/projection/session-projection';
import { projectChatRows } from '../../../src/features/control-plane/sessions/model/rows/project-chat-rows';
import { EMPTY_ROW_CACHE } from '../../../src/features/control-plane/sessions/model/rows/row-cache';
import { createDisplaySnapshots } from '../../../src/features/control-plane/storage/display-snapshots';
import { clock } from '../../../src/platform/clock';
import { contentCache } from '../../../src/platform/content-cache';
import { http } from '../../../src/platform/http';
import { createMemoryRuntime, type Surroundings } from '../../memory-runtime';

export interface LiveFigures {
  /** The most rows that one drawing made anew. */
  readonly rows: number;
  /** Characters written to the browser's store. */
  readonly written: number;
  /** Characters of the session's open page. */
  readonly page: number;
  /** Milliseconds: the longest time for which nothing else could run. */
  readonly block: number;
  readonly text: string;
}

const figures = { rows: 0, written: 0, page: 0, block: 0, text: '' };

/** The whole core, with the browser's own store for what it keeps. */
async function startApp(settings: Required<Surroundings>['settings'], computerId: string, sessionId: string): Promise<void> {
  const counted: typeof contentCache = {
    ...contentCache,
    writeContentCache(key, text) {
      figures.written += text.length;
      return contentCache.writeContentCache(key, text);
    },
  };
  const snapshots = createDisplaySnapshots({ contentCache: counted, clock, random: Math.random, nativeProofs: null, buildStamp: 'live' });
  const { deps } = createMemoryRuntime(new Map(), { snapshots }, { clock: clock as unknown as ManualClock, http, settings });
  const host = createDefaultRuntimeHost(deps);
  host.start();
  const { getState } = host.store;
  await getState().hydrate();
  await getState().loginToAccount('13800138001', 'Orvo2027');
  await getState().connectToDevice(computerId);
  await getState().setActiveSession(sessionId);
  await getState().refreshConversation(sessionId);
  host.store.subscribe(({ activeSessionRows: rows }, before) => {
    if (rows === before.activeSessionRows) return;
    figures.rows = Math.max(figures.rows, rows.filter((row, at) => row !== before.activeSessionRows[at]).length);
    const last = rows.at(-1);
    if (last?.kind === 'assistant') figures.text = last.text;
  });
}

/** Reads the same events with nothing around it, and makes rows of each. */
async function startBare(engine: string, sessionId: string): Promise<void> {
  const text = await (await fetch(`${engine}/agent/sessions/${sessionId}/messages?view=1`)).text();
  figures.page = text.length;
  const page = fieldsOf(JSON.parse(text));
  let projection = applyHistoryPage(createLiveProjection(), page, Date.now());
  let drawn = projectChatRows(projection, EMPTY_ROW_CACHE);
  const parser = createParser({
    onEvent({ data }) {
      const event = JSON.parse(data) as EngineEvent;
      if (event.sessionId !== sessionId) return;
      projection = applyEnvelope(projection, event, Date.now());
      drawn = projectChatRows(projection, drawn.cache);
      const last = drawn.rows.at(-1);
      if (last?.kind === 'assistant') figures.text = last.text;
    },
  });
  const reader = (await fetch(`${engine}/agent/events`)).body?.getReader();
  // A stream that is piped through its decoder would cost more than the rows.
  const decoder = new TextDecoder();
  const follow = async () => {
    for (;;) {
      const next = await reader?.read();
      if (next === undefined || next.done) return;
      parser.feed(decoder.decode(next.value, { stream: true }));
    }
  };
  void follow();
}

/** What has been counted since the last call. */
function takeFigures(): LiveFigures {
  const taken = { ...figures };
  Object.assign(figures, { rows: 0, written: 0, block: 0 });
  return taken;
}

new PerformanceObserver((list) => {
  for (const { duration } of list.getEntries()) figures.block = Math.max(figures.block, duration);
}).observe({ type: 'longtask' });

Object.assign(globalThis, { startApp, startBare, takeFigures });
