// Small texts that mini apps keep on the phone, under keys of their own. Each file has one store for the whole life of the process:
// two would each remember their own, and the later write would wipe the earlier one.
import { abortError, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isRecord, isText, parseJson, textOr } from '../../../../lib/json';
import { sha256HexOfText } from '../../../../lib/sha256';
import { loadStateFile, saveStateFile } from '../../../../lib/state-file';
import { utf8ByteLength } from '../../../../lib/utf8';
import type { ContentCache } from '../../../platform/content-cache/port';
import type { Files } from '../../../platform/files/port';

export interface AppData {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
  /** In order. */
  keys(): Promise<readonly string[]>;
}

interface Store extends AppData {
  /** Nothing reads or writes it any more, not even what has waited. */
  end(): void;
}

interface Change {
  readonly key: string;
  /** Null to delete it. */
  readonly value: string | null;
  readonly done: () => void;
  readonly failed: (error: unknown) => void;
}

const KV_MAX_VALUE_BYTES = 262_144;
const KV_MAX_APP_BYTES = 4_194_304;
/** What an app has loaded from a computer. It is kept for each account and computer, everything else for the phone. */
const SDK_CACHE_PREFIX = '__orvo_cache_v1.';

const quota = (text: string) => tellUser(text, { code: 'storage_quota' });
const bytesOf = (key: string, value: string | undefined) => (value === undefined ? 0 : utf8ByteLength(key) + utf8ByteLength(value));

function check(key: string): void {
  if (/^[\w.-]{1,128}$/.test(key)) return;
  throw tellUser(`存储键不合法:${JSON.stringify(key)}(须 1-128 位字母/数字/._-)`, { code: 'storage_bad_key' });
}

function createKvStore(files: Files, takeTurn: ContentCache['takeTurn'], directory: string, name: string): Store {
  const uri = directory + encodeURIComponent(name);
  let known: ReadonlyMap<string, string> | undefined;
  /** Of the file that `known` was read from: another page of the app may have written it since. */
  let stamp = '';
  let size = 0;
  let waiting: Change[] = [];
  let writing: Promise<void> | undefined;
  let isOver = false;

  const stampNow = () => {
    const info = files.info(uri);
    return `${info?.size} ${info?.modifiedAt}`;
  };
  const load = async (): Promise<ReadonlyMap<string, string>> => {
    await files.ready();
    if (isOver) throw abortError('app_scope_changed');
    const found = stampNow();
    if (known !== undefined && stamp === found) return known;
    const text = loadStateFile(files, uri);
    const values = text === null ? {} : parseJson(text);
    if (!isRecord(values) || !Object.values(values).every(isText))
      throw tellUser('KV文件损坏，保留原件，禁止空库覆盖', { code: 'storage_corrupt' });
    known = new Map(Object.entries(values as Readonly<Record<string, string>>));
    stamp = found;
    size = [...known].reduce((sum, [key, value]) => sum + bytesOf(key, value), 0);
    return known;
  };

  /** All that waits goes out in one write: it is a whole file each time. */
  const write = async (changes: readonly Change[]): Promise<void> => {
    await files.ready();
    await files.follow(uri);
    const before = await load();
    const next = new Map(before);
    let nextSize = size;
    const taken = changes.filter(({ key, value, failed }) => {
      const grown = nextSize - bytesOf(key, next.get(key)) + (value === null ? 0 : bytesOf(key, value));
      if (value !== null && grown > KV_MAX_APP_BYTES) {
        failed(quota('本应用存储超4MB限额'));
        return false;
      }
      nextSize = grown;
      if (value === null) next.delete(key);
      else next.set(key, value);
      return true;
    });
    if (taken.some(({ key }) => before.get(key) !== next.get(key))) {
      files.makeDirectory(directory);
      saveStateFile(files, uri, JSON.stringify(Object.fromEntries(next)));
      known = next;
      stamp = stampNow();
      size = nextSize;
    }
    // Also without a change: the last one may have stayed in memory, and whoever asks once more wants it kept.
    await files.flushed();
    for (const { done } of taken) done();
  };
  const drain = async () => {
    // Whoever asks in the same moment goes with them.
    await Promise.resolve();
    while (waiting.length > 0) {
      const changes = waiting;
      waiting = [];
      try {
        await takeTurn(uri, () => write(changes));
      } catch (error) {
        for (const { failed } of changes) failed(error);
      }
    }
    writing = undefined;
  };
  const change = (key: string, value: string | null) =>
    new Promise<void>((done, failed) => {
      waiting.push({ key, value, done, failed });
      writing ??= drain();
    });

  return {
    async get(key) {
      check(key);
      return (await load()).get(key) ?? null;
    },
    async set(key, value) {
      check(key);
      if (utf8ByteLength(value) > KV_MAX_VALUE_BYTES) throw quota('单值超 256KB——大内容请用文件存储 API(filePut)或 PC 侧存');
      await change(key, value);
    },
    async delete(key) {
      check(key);
      await change(key, null);
    },
    keys: async () => [...(await load()).keys()].sort(),
    end() {
      isOver = true;
    },
  };
}

/** Each value says for which app it was loaded, and for whom; whatever else is found there counts for nothing. */
function asLoaded(store: () => Store, owner: string, pluginId: string): AppData {
  const get = async (key: string) => {
    const record = fieldsOf(parseJson(await store().get(key)));
    const isOwn = record['version'] === 1 && record['owner'] === owner && record['pluginId'] === pluginId && record['key'] === key;
    return isOwn ? textOr(record['value'], null) : null;
  };
  return {
    get,
    set: (key, value) => store().set(key, JSON.stringify({ version: 1, owner, pluginId, key, value })),
    delete: (key) => store().delete(key),
    async keys() {
      const keys = await store().keys();
      const values = await Promise.all(keys.map(get));
      return keys.filter((_, at) => values[at] !== null);
    },
  };
}

/** `takeTurn`: one page of the app after another writes a file. */
export function createAppData(files: Files, takeTurn: ContentCache['takeTurn']) {
  const root = `${files.documentDirectory}app-storage/`;
  const caches = `${root}sdk-cache-v1/`;
  const stores = new Map<string, Store>();
  const storeAt = (directory: string, name: string) => {
    const place = directory + name;
    const store = stores.get(place) ?? createKvStore(files, takeTurn, directory, name);
    stores.set(place, store);
    return store;
  };

  return {
    createAppDataKv(appId: string, owner: string): AppData {
      const own = storeAt(root, `${encodeURIComponent(appId)}.json`);
      const cacheName = `${sha256HexOfText(JSON.stringify([appId, owner]))}.json`;
      /** Another one each time the caches have been forgotten. */
      const cache = asLoaded(() => storeAt(caches, cacheName), owner, appId);
      const placed = (key: string): readonly [AppData, string] =>
        key.startsWith(SDK_CACHE_PREFIX) ? [cache, key.slice(SDK_CACHE_PREFIX.length)] : [own, key];
      return {
        async get(key) {
          const [store, name] = placed(key);
          return store.get(name);
        },
        async set(key, value) {
          const [store, name] = placed(key);
          await store.set(name, value);
        },
        async delete(key) {
          const [store, name] = placed(key);
          await store.delete(name);
        },
        async keys() {
          const [mine, cached] = await Promise.all([own.keys(), cache.keys()]);
          return [...mine, ...cached.map((key) => SDK_CACHE_PREFIX + key)].sort();
        },
      };
    },
    /** The computers still have it. */
    async forgetAppCaches(): Promise<void> {
      for (const [place, store] of stores) {
        if (!place.startsWith(caches)) continue;
        store.end();
        stores.delete(place);
      }
      await files.ready();
      if (files.info(caches) !== null) files.delete(caches);
    },
  };
}
