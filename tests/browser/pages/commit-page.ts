// Runs in a page: commits as a streaming turn makes them, beside the bare database writing the same facts.
import { createSnapshotCheckpointStore } from '../../../src/features/control-plane/storage/snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from '../../../src/features/control-plane/storage/snapshots/snapshot-io';
import { clock } from '../../../src/platform/clock';
import { contentCache } from '../../../src/platform/content-cache';
import { answered, committed, openLater } from '../../../src/platform/text-store/indexed-db.web';
import { middle } from '../../middle';

const OWNER = 'ann on pc1';
/** Text grows while it streams. */
const factsOf = (count: number, turn: number) =>
  Array.from({ length: count }, (_, fact) => ({ domain: 'session', key: `s${fact}`, data: '会话 text '.repeat(6600 + turn) }));

type Rows = readonly (readonly [key: string, text: string])[];

function openBare() {
  const open = openLater(() => indexedDB, 'bare', ['rows']);
  return {
    /** All in one transaction, as durable as ours. */
    async write(rows: Rows) {
      const transaction = (await open()).transaction('rows', 'readwrite', { durability: 'strict' });
      for (const [key, text] of rows) transaction.objectStore('rows').put(text, key);
      await committed(transaction);
    },
    async read(keys: readonly string[]) {
      const rows = (await open()).transaction('rows').objectStore('rows');
      await Promise.all(keys.map((key) => answered(rows.get(key))));
    },
  };
}

/** The longest time for which the script could do nothing else. */
async function longestBlock(work: () => Promise<unknown>): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  let last = performance.now();
  let longest = 0;
  let isRunning = true;
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (isRunning) port2.postMessage(0);
    else port1.close();
  };
  port2.postMessage(0);
  await work();
  isRunning = false;
  return longest;
}

interface Taken {
  readonly ms: number;
  readonly block: number;
}

/** Medians in milliseconds. All take turns, so that other programs disturb them alike. */
async function takeTurns<Name extends string>(
  rounds: number,
  ways: Readonly<Record<Name, (turn: number) => Promise<unknown>>>,
  rest: () => Promise<void> = () => Promise.resolve(),
): Promise<Record<Name, Taken>> {
  const all = Object.entries<(turn: number) => Promise<unknown>>(ways).map(([name, run]) => ({
    name,
    run,
    took: [] as number[],
    blocked: [] as number[],
  }));
  for (let turn = 1; turn <= rounds; turn++) {
    for (const { run, took, blocked } of all) {
      const start = performance.now();
      await run(turn);
      took.push(performance.now() - start);
      await rest();
      blocked.push(await longestBlock(() => run(rounds + turn)));
      await rest();
    }
  }
  const figures = all.map(({ name, took, blocked }) => [name, { ms: middle(took), block: middle(blocked) }] as const);
  return Object.fromEntries(figures) as Record<Name, Taken>;
}

async function measureCommits(count: number, changed: number, rounds: number) {
  const store = createSnapshotCheckpointStore({ io: createSnapshotIO(contentCache), clock, random: Math.random });
  const bare = openBare();
  const { entries } = await store.commit(OWNER, factsOf(count, 0));
  const names = JSON.stringify(entries);
  const writeBare = async (rows: Rows) => {
    await bare.write(rows);
    await bare.read(rows.map(([key]) => key));
  };
  const rowsOf = (turn: number): Rows => factsOf(changed, turn).map(({ key, data }) => [key, JSON.stringify(data)]);
  const ways = {
    ours: (turn: number) => store.commit(OWNER, factsOf(changed, turn)),
    /** First the facts with a list of all, then the list that puts them in force. */
    twoSteps: async (turn: number) => {
      await writeBare([['index', `${turn}${names}`], ...rowsOf(turn)]);
      await writeBare([['manifest', `${turn}${names}`]]);
    },
    oneStep: (turn: number) => writeBare(rowsOf(turn)),
  };
  return takeTurns(rounds, ways, store.settledCleanup);
}

/** A start of the app: what it wants is read and proven, beside a bare reading of all that lies there. */
async function measureLoad(count: number, wants: number, rounds: number) {
  const io = () => createSnapshotIO(contentCache);
  const start = () => createSnapshotCheckpointStore({ io: io(), clock, random: Math.random });
  const bare = openBare();
  await start().commit(OWNER, factsOf(count, 0));
  await bare.write(factsOf(count, 0).map(({ key, data }) => [key, JSON.stringify(data)]));
  const wanted = factsOf(wants, 0).map(({ domain, key }) => ({ domain, key }));
  const keys = factsOf(count, 0).map(({ key }) => key);
  return takeTurns(rounds, { ours: () => start().loadCheckpointContents(OWNER, wanted), bare: () => bare.read(keys) });
}

export const commitPage = { measureCommits, measureLoad };
Object.assign(globalThis, commitPage);
