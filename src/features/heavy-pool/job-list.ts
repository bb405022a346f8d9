// Uploads to the paid pool that outlive the process: each with a copy of its file, and how much of it has arrived.
import { fieldsOf, isFlag, isText, isWhole, listOf, parseJson } from '../../../lib/json';
import { createSerialQueue } from '../../../lib/serial-queue';
import { loadStateFile, saveStateFile } from '../../../lib/state-file';
import type { Files } from '../../platform/files/port';
import type { LargeFiles } from '../../platform/large-files/port';
import { type Parts, readParts } from './model/transfer';

export interface UploadJob extends Parts {
  /** For which account and computer. */
  readonly owner: string;
  /** The copy of the file. */
  readonly uri: string;
  /** So many parts are there. */
  readonly done: number;
  /** The user wants it gone, and the server does not know yet. */
  readonly isCancelled: boolean;
}

interface JobListDeps {
  readonly files: Files;
  readonly largeFiles: Pick<LargeFiles, 'directory' | 'copy' | 'delete'>;
}

function readJob(value: unknown): UploadJob | null {
  const { owner, uri, done, isCancelled, size } = fieldsOf(value);
  const parts = isWhole(size) ? readParts(value, size) : null;
  if (parts === null || !isText(owner) || !isText(uri) || !isWhole(done) || !isFlag(isCancelled)) return null;
  return { ...parts, owner, uri, done, isCancelled };
}

export type JobList = ReturnType<typeof createJobList>;

export function createJobList({ files, largeFiles }: JobListDeps) {
  const place = `${files.documentDirectory}orvo-heavy/`;
  const inTurn = createSerialQueue();
  let loading: Promise<Map<string, UploadJob>> | undefined;
  /** Copies of which no order is known: those of an earlier process belong to nobody. */
  const copies = new Set<string>();

  const save = (jobs: ReadonlyMap<string, UploadJob>) => {
    files.makeDirectory(place);
    saveStateFile(files, `${place}jobs.json`, JSON.stringify({ jobs: Array.from(jobs.values()), copies: Array.from(copies) }));
    return files.flushed();
  };
  const load = async () => {
    await files.ready();
    const saved = fieldsOf(parseJson(loadStateFile(files, `${place}jobs.json`)));
    const jobs = new Map(
      listOf(saved['jobs'])
        .flatMap((one) => readJob(one) ?? [])
        .map((job) => [job.id, job]),
    );
    for (const uri of listOf(saved['copies']).filter(isText)) await largeFiles.delete(uri);
    return jobs;
  };
  const jobsNow = () =>
    (loading ??= load().catch((error: unknown) => {
      loading = undefined;
      throw error;
    }));
  const change = (work: (jobs: Map<string, UploadJob>) => void) =>
    inTurn.run(async () => {
      const jobs = await jobsNow();
      work(jobs);
      await save(jobs);
    });

  return {
    all: async (): Promise<readonly UploadJob[]> => Array.from((await jobsNow()).values()),
    find: async (id: string): Promise<UploadJob | undefined> => (await jobsNow()).get(id),

    /** Of a file that the user has picked, under a name that nobody else has. */
    async copy(source: string, name: string) {
      const uri = `${largeFiles.directory}orvo-heavy/${name}`;
      copies.add(uri);
      await change(() => undefined);
      return { uri, ...(await largeFiles.copy(source, uri)) };
    },
    async drop(uri: string): Promise<void> {
      await largeFiles.delete(uri);
      copies.delete(uri);
      await change(() => undefined);
    },

    /** From now on the copy belongs to the order. */
    add: (job: UploadJob) =>
      change((jobs) => {
        copies.delete(job.uri);
        jobs.set(job.id, job);
      }),
    change: (id: string, update: Partial<Pick<UploadJob, 'done' | 'isCancelled'>>) =>
      change((jobs) => {
        const job = jobs.get(id);
        if (job !== undefined) jobs.set(id, { ...job, ...update });
      }),
    async remove(id: string): Promise<void> {
      const job = (await jobsNow()).get(id);
      if (job === undefined) return;
      copies.add(job.uri);
      await change((jobs) => {
        jobs.delete(id);
      });
      await this.drop(job.uri);
    },
  };
}
