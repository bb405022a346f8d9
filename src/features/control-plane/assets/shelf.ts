// The computer's files on the phone, each named by the SHA-256 of its content. There is one shelf for the whole life of the process,
// whoever is signed in: equal names mean equal files.
//
//   part, grows piece by piece, with a checkpoint ──digest is its name──▶ file ──▶ its record
//
// Whenever the app ends, the next start finds a part to go on with, or a file without a record, which is loaded once more.
import { type Clock, HOUR } from '../../../../lib/clock';
import { tellUser } from '../../../../lib/coded-error';
import { isRecord, isText, isWhole, parseJson, type Unchecked } from '../../../../lib/json';
import { createSerialQueue } from '../../../../lib/serial-queue';
import { loadStateFile, saveStateFile } from '../../../../lib/state-file';
import type { Files } from '../../../platform/files/port';
import type { LargeFiles } from '../../../platform/large-files/port';
import { failureCode } from '../clients/model/failure-code';
import { lruSelectEvictions, readShelf, usedBy, manifestAccounting, type ShelfRecord } from './model/shelf';

interface ShelfDeps {
  readonly files: Files;
  readonly largeFiles: LargeFiles;
  readonly clock: Pick<Clock, 'wall'>;
  /** Of all files that may leave. */
  readonly mostBytes?: number;
}

/** How far a file has come. */
interface Checkpoint {
  readonly received: number;
  /** Of the whole file; -1 as long as nobody has said it. */
  readonly size: number;
}

/** What the computer answers to a whole upload. */
export interface Staged {
  /** Names it in a prompt. */
  readonly stagingRef: string;
  readonly assetId: string;
}

/** An upload that the computer knows, by the place of the file here. */
interface KnownUpload {
  readonly uploadId: string;
  readonly name: string;
  readonly sha256: string;
  /** Once it has ended. */
  readonly staged?: Staged;
}

const NOTHING: Checkpoint = { received: 0, size: -1 };
/** Nobody goes back to older ones. */
const MOST_UPLOADS = 64;
const MOST_PARTS = 8;

function isKnownUpload(value: unknown): value is KnownUpload {
  if (!isRecord(value)) return false;
  const { uploadId, name, sha256, staged }: Unchecked<KnownUpload> = value;
  const isStaged = isRecord(staged) && isText(staged['stagingRef']) && isText(staged['assetId']);
  return isText(uploadId) && isText(name) && isText(sha256) && (staged === undefined || isStaged);
}

export type Shelf = ReturnType<typeof createShelf>;

export function createShelf({ files, largeFiles, clock, mostBytes = 524_288_000 }: ShelfDeps) {
  const inTurn = createSerialQueue();
  const loading = new Set<string>();
  const home = `${files.documentDirectory}orvo-assets/`;
  const uriOf = (id: string) => `${largeFiles.directory}orvo-assets/${id}`;
  const partOf = (id: string) => `${uriOf(id)}.download.part`;

  const load = async <T>(name: string, decode: (text: string) => T | null, empty: T): Promise<T> => {
    await files.ready();
    const text = loadStateFile(files, home + name);
    if (text === null) return empty;
    const found = decode(text);
    if (found === null) throw tellUser('资产账本损坏，原件已保留', { code: 'storage_corrupt' });
    return found;
  };
  const save = (name: string, entries: ReadonlyMap<string, unknown>): string => {
    const text = JSON.stringify(Object.fromEntries(entries));
    files.makeDirectory(home);
    saveStateFile(files, home + name, text);
    return text;
  };
  /** The list of a full shelf is long. It is read again when another page of the app has changed it. */
  let held: { readonly text: string; readonly records: ReadonlyMap<string, ShelfRecord> | null; readonly writtenAt: number } | undefined;
  const records = () =>
    load(
      'manifest.json',
      (text) => {
        if (held?.text !== text) held = { text, records: readShelf(text), writtenAt: -Infinity };
        return held.records;
      },
      new Map<string, ShelfRecord>(),
    );
  /** Mere uses are written once an hour, or with the next change. */
  const noteUse = (known: ReadonlyMap<string, ShelfRecord>) => {
    const now = clock.wall();
    if (held !== undefined && Math.abs(now - held.writtenAt) < HOUR) held = { ...held, records: known };
    else held = { text: save('manifest.json', known), records: known, writtenAt: now };
  };
  /** These only spare a repetition: what cannot be read is begun anew. */
  const notes = (name: string) =>
    load(name, (text) => new Map(Object.entries({ ...(parseJson(text) as object | undefined) })), new Map<string, unknown>());
  const note = async (name: string, key: string, value: object | null, most = Infinity) => {
    const known = new Map(await notes(name));
    known.delete(key);
    if (value !== null) known.set(key, value);
    save(name, new Map(Array.from(known).slice(-most)));
  };

  const recordOf = async (id: string) => {
    const known = new Map(await records());
    const record = known.get(id);
    return { known, record: record !== undefined && (await largeFiles.size(uriOf(id))) === record.size ? record : undefined };
  };

  return {
    partOf,

    /** Where the file lies; null when it is not here. Asking counts as using it. */
    find: (id: string, owner: string): Promise<string | null> =>
      inTurn.run(async () => {
        const { known, record } = await recordOf(id);
        if (record === undefined) return null;
        noteUse(known.set(id, usedBy(record, owner, clock.wall())));
        return uriOf(id);
      }),

    /** The same for a file that lies there whole and was published by another page of the app, or just before the app ended. */
    adopt: (id: string, size: number, owner: string): Promise<string | null> =>
      inTurn.run(async () => {
        if ((await largeFiles.size(uriOf(id))) !== size) return null;
        const known = new Map(await records());
        const record = known.get(id) ?? { owners: [], size, lastAt: 0, retained: false };
        save('manifest.json', known.set(id, usedBy({ ...record, size }, owner, clock.wall())));
        return uriOf(id);
      }),

    /** Its size, without using it. */
    probe: (id: string): Promise<number | null> => inTurn.run(async () => (await recordOf(id)).record?.size ?? null),

    use: () => inTurn.run(async () => manifestAccounting(await records())),

    /** Keeps the file from leaving while it is loaded. */
    async hold<T>(id: string, work: () => Promise<T>): Promise<T> {
      loading.add(id);
      try {
        return await work();
      } finally {
        loading.delete(id);
      }
    },

    /** Where to go on. A part that does not fit its checkpoint begins anew. */
    checkpoint: (id: string): Promise<Checkpoint> =>
      inTurn.run(async () => {
        const found = (await notes('download-ledger.json')).get(id);
        const { received, size } = isRecord(found) ? found : NOTHING;
        const isSound = isWhole(received) && isWhole(size) && ((await largeFiles.size(partOf(id))) ?? 0) >= received;
        if (isSound) return { received, size };
        await largeFiles.delete(partOf(id));
        return NOTHING;
      }),
    reach: (id: string, checkpoint: Checkpoint): Promise<void> =>
      inTurn.run(async () => {
        await note('download-ledger.json', id, checkpoint);
        const left = [...(await notes('download-ledger.json')).keys()].slice(0, -MOST_PARTS).filter((one) => !loading.has(one));
        for (const one of left) {
          await largeFiles.delete(partOf(one));
          await note('download-ledger.json', one, null);
        }
      }),
    /** Its bytes are not what they should be. */
    drop: (id: string): Promise<void> =>
      inTurn.run(async () => {
        await note('download-ledger.json', id, null);
        await largeFiles.delete(partOf(id));
      }),

    /** The part is whole and proven. Others make room for it. */
    publish: (id: string, owner: string, retained = false): Promise<string> =>
      inTurn.run(async () => {
        // First, so that an end of the app between the two leaves no checkpoint without its bytes.
        await note('download-ledger.json', id, null);
        await largeFiles.move(partOf(id), uriOf(id));
        const known = new Map(await records());
        const before = known.get(id);
        const size = (await largeFiles.size(uriOf(id))) ?? 0;
        const record = { owners: before?.owners ?? [], size, lastAt: 0, retained: retained || before?.retained === true };
        known.set(id, usedBy(record, owner, clock.wall()));
        for (const gone of lruSelectEvictions(known, id, mostBytes, (one) => loading.has(one))) {
          await largeFiles.delete(uriOf(gone));
          known.delete(gone);
        }
        save('manifest.json', known);
        return uriOf(id);
      }),
    /** Nobody needs them any more. */
    remove: (ids: readonly string[]): Promise<void> =>
      inTurn.run(async () => {
        const known = new Map(await records());
        for (const id of ids) {
          await largeFiles.delete(uriOf(id));
          known.delete(id);
        }
        save('manifest.json', known);
      }),
    /** All that the computers still have, with what was on its way. */
    forget: (): Promise<void> =>
      inTurn.run(async () => {
        await files.ready();
        if (files.info(home) === null) return;
        const known = await records().catch((error: unknown) => {
          if (failureCode(error) !== 'storage_corrupt') throw error;
          return null;
        });
        // Nobody knows what is in it: that must not hold up whoever wants to leave.
        if (known === null) return;
        const kept = new Map([...known].filter(([, { retained }]) => retained));
        for (const id of known.keys()) if (!kept.has(id)) await largeFiles.delete(uriOf(id));
        for (const id of (await notes('download-ledger.json')).keys()) await largeFiles.delete(partOf(id));
        save('manifest.json', kept);
        save('download-ledger.json', new Map());
        save('upload-ledger.json', new Map());
      }),
    /** It stays from now on, whoever needs room. */
    retain: (id: string): Promise<void> =>
      inTurn.run(async () => {
        const { known, record } = await recordOf(id);
        if (record !== undefined) save('manifest.json', known.set(id, { ...record, retained: true }));
      }),

    upload: (key: string): Promise<KnownUpload | null> =>
      inTurn.run(async () => {
        const found = (await notes('upload-ledger.json')).get(key);
        return isKnownUpload(found) ? found : null;
      }),
    keepUpload: (key: string, upload: KnownUpload): Promise<void> =>
      inTurn.run(() => note('upload-ledger.json', key, upload, MOST_UPLOADS)),
  };
}
