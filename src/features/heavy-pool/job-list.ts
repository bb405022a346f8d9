// Uploads to the paid pool that outlive the process: each with a copy of its file, and how much of it has arrived. The app's other
// pages in a browser work with the same list.
import type { Clock } from '../../../lib/clock';
import { fieldsOf, isFlag, isText, isWhole, listOf, parseJson } from '../../../lib/json';
import { type Parts, readParts } from '../../../shared/heavy-pool/transfer';
import type { ContentCache } from '../../platform/content-cache/port';
import type { LargeFiles } from '../../platform/large-files/port';

export interface UploadJob extends Parts {
  /** For which account and computer. */
  readonly owner: string;
  /** The copy of the file. */
  readonly uri: string;
  /** How many parts are there. */
  readonly done: number;
  /** The user wants it gone, and the server does not know yet. */
  readonly isCancelled: boolean;
}

interface JobListDeps {
  readonly contentCache: Pick<ContentCache, 'readContentCache' | 'writeContentCache' | 'takeTurn'>;
  readonly largeFiles: Pick<LargeFiles, 'directory' | 'copy' | 'delete'>;
  readonly clock: Pick<Clock, 'wall'>;
}

interface Saved {
  readonly jobs: Map<string, UploadJob>;
  /** Since when each copy lies here. */
  readonly copies: Map<string, number>;
}

const PLACE = 'orvo.mobile.heavy-uploads.v1';
/** A copy without an order after this time was left behind: the app has ended before it was ordered. */
const ORDERED_MS = 3_600_000;
/** The pool keeps nothing for so long: its account has not come back. */
const LEFT_MS = 604_800_000;

function readJob(value: unknown): UploadJob | null {
  const { owner, uri, done, isCancelled, size } = fieldsOf(value);
  const parts = isWhole(size) ? readParts(value, size) : null;
  if (parts === null || !isText(owner) || !isText(uri) || !isWhole(done) || !isFlag(isCancelled)) return null;
  return { ...parts, owner, uri, done, isCancelled };
}

export type JobList = ReturnType<typeof createJobList>;

export function createJobList({ contentCache, largeFiles, clock }: JobListDeps) {
  const read = async (): Promise<Saved> => {
    const { jobs, copies } = fieldsOf(parseJson(await contentCache.readContentCache(PLACE)));
    return {
      jobs: new Map(
        listOf(jobs)
          .flatMap((one) => readJob(one) ?? [])
          .map((job) => [job.id, job]),
      ),
      copies: new Map(Object.entries(fieldsOf(copies)).flatMap(([uri, since]) => (isWhole(since) ? [[uri, since]] : []))),
    };
  };
  const change = <T>(work: (saved: Saved) => T): Promise<T> =>
    contentCache.takeTurn(PLACE, async () => {
      const saved = await read();
      const result = work(saved);
      const text = { jobs: Array.from(saved.jobs.values()), copies: Object.fromEntries(saved.copies) };
      await contentCache.writeContentCache(PLACE, JSON.stringify(text));
      return result;
    });
  const drop = async (uri: string): Promise<void> => {
    await largeFiles.delete(uri);
    await change(({ copies }) => copies.delete(uri));
  };

  return {
    all: async (): Promise<readonly UploadJob[]> => Array.from((await read()).jobs.values()),
    find: async (id: string): Promise<UploadJob | undefined> => (await read()).jobs.get(id),

    /** Copies a file that the user has picked, under a name that nobody else has. */
    async copy(source: string, name: string) {
      const uri = `${largeFiles.directory}orvo-heavy/${name}`;
      await change(({ copies }) => copies.set(uri, clock.wall()));
      try {
        return { uri, ...(await largeFiles.copy(source, uri)) };
      } catch (error) {
        // Half a copy may fill the disk.
        await drop(uri).catch(() => undefined);
        throw error;
      }
    },
    drop,

    /** Answers what is in the list: an order that is known already keeps its own copy. */
    add: (job: UploadJob): Promise<UploadJob> =>
      change(({ jobs }) => {
        const kept = jobs.get(job.id) ?? job;
        jobs.set(kept.id, kept);
        return kept;
      }),
    change: (id: string, update: Partial<Pick<UploadJob, 'done' | 'isCancelled'>>): Promise<void> =>
      change(({ jobs }) => {
        const job = jobs.get(id);
        if (job !== undefined) jobs.set(id, { ...job, ...update });
      }),
    async remove(id: string): Promise<void> {
      const job = await change(({ jobs }) => {
        const known = jobs.get(id);
        jobs.delete(id);
        return known;
      });
      if (job !== undefined) await drop(job.uri);
    },
    /** Takes away the copies that nobody comes back for. */
    async tidy(): Promise<void> {
      const { jobs, copies } = await read();
      const inUse = new Map(Array.from(jobs.values(), ({ uri, id }) => [uri, id]));
      for (const [uri, since] of copies) {
        const id = inUse.get(uri);
        if (clock.wall() - since < (id === undefined ? ORDERED_MS : LEFT_MS)) continue;
        if (id === undefined) await drop(uri);
        else await this.remove(id);
      }
    },
  };
}
