// A turn streams: once a second a checkpoint of 150 facts is committed, and 3 of them have changed.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createManualClock } from '../lib/manual-clock';
import { utf8ByteLength } from '../lib/utf8';
import { createSnapshotCheckpointStore } from '../src/features/control-plane/storage/snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from '../src/features/control-plane/storage/snapshots/snapshot-io';
import type { SnapshotIO } from '../src/features/control-plane/storage/snapshots/snapshot-io';
import { createContentCache } from '../src/platform/content-cache/create-content-cache';
import { createMemoryContentCache } from '../src/platform/content-cache/memory';
import { memoryDigest } from '../src/platform/digest/memory';
import { createSqliteTextStore } from '../src/platform/text-store/sqlite';
import { withProfile, type KillableBrowser } from '../tests/browser/killable-browser';
import type { commitPage } from '../tests/browser/pages/commit-page';
import { serveModules } from '../tests/browser/serve-modules';
import { openNodeSqlite } from '../tests/contracts/node-sqlite';
import { median, type Benchmark, type Measuring } from './benchmark';
import { slowDown } from './browser';

const OWNER = 'ann on pc1';
const CHANGED = 3;
/** Lists, questions, and the session that was open. */
const WANTED = 8;

const changesOf = (facts: number, turn: number) =>
  // Text grows while it streams.
  Array.from({ length: facts }, (_, fact) => ({ domain: 'session', key: `s${fact}`, data: '会话 text '.repeat(6600 + turn) }));

/** Counts the bytes that cross to the storage and back, and those that are digested. */
function counted(io: SnapshotIO) {
  const bytes = { written: 0, read: 0, digested: 0 };
  const count = (kind: keyof typeof bytes, text: string | null) => {
    bytes[kind] += utf8ByteLength(text ?? '');
  };
  const counting: SnapshotIO = {
    ...io,
    async read(key) {
      const text = await io.read(key);
      count('read', text);
      return text;
    },
    async write(key, text) {
      count('written', text);
      await io.write(key, text);
    },
    async hash(text) {
      count('digested', text);
      return io.hash(text);
    },
    async readWithHash(key) {
      const found = await io.readWithHash(key);
      count('read', found.value);
      count('digested', found.value);
      return found;
    },
  };
  return { io: counting, bytes };
}

async function countBytes({ size, report }: Measuring) {
  const { io, bytes } = counted(createSnapshotIO(createMemoryContentCache()));
  const store = createSnapshotCheckpointStore({ io, clock: createManualClock(), random: Math.random });
  await store.commit(OWNER, changesOf(size(150, 10), 0));
  await store.settledCleanup();
  Object.assign(bytes, { written: 0, read: 0, digested: 0 });
  const { entries } = await store.commit(OWNER, changesOf(CHANGED, 1));
  await store.settledCleanup();
  const changed = Object.values(entries)
    .slice(0, CHANGED)
    .reduce((sum, entry) => sum + entry.bytes, 0);
  report({ figure: 'bytes digested, beside the changed facts', ours: bytes.digested, peer: changed, goal: 1 });
  report({ figure: 'bytes written, beside the changed facts', ours: bytes.written, peer: changed, goal: 1.1 });
  // The manifest, which names every fact, is read before: another page of the app may have committed.
  report({ figure: 'bytes read, beside the changed facts', ours: bytes.read, peer: changed, goal: 1.5 });
}

async function besideSqlite({ size, report }: Measuring) {
  const folder = mkdtempSync(join(tmpdir(), 'orvo-snapshots-'));
  try {
    const texts = createSqliteTextStore(() => openNodeSqlite(join(folder, 'ours')));
    const io = createSnapshotIO(createContentCache(texts, memoryDigest));
    const store = createSnapshotCheckpointStore({ io, clock: createManualClock(), random: Math.random });
    const { entries } = await store.commit(OWNER, changesOf(size(150, 10), 0));
    const bare = await openNodeSqlite(join(folder, 'bare'));
    await bare.execAsync('PRAGMA synchronous = FULL; CREATE TABLE facts (key TEXT PRIMARY KEY, text TEXT)');
    const writeBare = async (rows: readonly (readonly [key: string, text: string])[]) => {
      await bare.runAsync(`INSERT OR REPLACE INTO facts VALUES ${rows.map(() => '(?,?)').join()}`, rows.flat());
      const places = rows.map(() => '?').join();
      await bare.getAllAsync(
        `SELECT text FROM facts WHERE key IN (${places})`,
        rows.map(([key]) => key),
      );
    };

    const names = JSON.stringify(entries);
    const rounds = size(20, 1);
    let turn = 0;
    const ours = await median(rounds, async () => {
      await store.commit(OWNER, changesOf(CHANGED, ++turn));
    });
    const peer = await median(rounds, async () => {
      const facts = changesOf(CHANGED, ++turn).map(({ key, data }) => [key, JSON.stringify(data)] as const);
      await writeBare([['index', names], ...facts]);
      await writeBare([['manifest', names]]);
    });
    report({ figure: 'SQLite: a commit, beside the same two steps bare', ours, peer, goal: 3 });
  } finally {
    rmSync(folder, { recursive: true });
  }
}

async function besideIndexedDb({ size, report }: Measuring) {
  const modules = await serveModules();
  const measure = async (openPage: () => Promise<KillableBrowser>) => {
    const { page } = await openPage();
    await slowDown(page);
    const commits = `measureCommits(${size(150, 10)}, ${CHANGED}, ${size(25, 1)})`;
    const { ours, twoSteps, oneStep } = (await page.evaluate(commits)) as Awaited<ReturnType<typeof commitPage.measureCommits>>;
    report({ figure: 'IndexedDB: a commit, beside the same two steps bare', ours: ours.ms, peer: twoSteps.ms, goal: 2 });
    report({ figure: 'IndexedDB: a commit, beside one bare write of its facts', ours: ours.ms, peer: oneStep.ms });
    report({ figure: 'IndexedDB: its longest block, beside the same two steps bare', ours: ours.block, peer: twoSteps.block, goal: 2 });

    const loads = `measureLoad(${size(150, 10)}, ${WANTED}, ${size(25, 1)})`;
    const load = (await page.evaluate(loads)) as Awaited<ReturnType<typeof commitPage.measureLoad>>;
    const figure = `IndexedDB: reading and proving the ${WANTED} that a start wants, beside bare reading of all`;
    report({ figure, ours: load.ours.ms, peer: load.bare.ms, goal: 1 });
    report({ figure: 'IndexedDB: its longest block, beside bare reading of all', ours: load.ours.block, peer: load.bare.block, goal: 1 });
  };
  try {
    await withProfile(`${modules.url}/tests/browser/pages/commit-page.html`, measure);
  } finally {
    await modules.stop();
  }
}

export const benchmark: Benchmark = {
  about: 'Commits of 3 changed facts among 150 of 80 KB, and a start that reads 8 of them, beside the bare databases',
  heavy: true,
  async run(measuring) {
    await countBytes(measuring);
    await besideSqlite(measuring);
    await besideIndexedDb(measuring);
  },
};
