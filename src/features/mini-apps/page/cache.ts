// Values that an app loads from its computer and keeps on the phone for a while. One load serves all who ask for the same key, and an
// old value stands in while there is no better one.
import { fieldsOf, isName, isNumber, parseJson } from '../../../../lib/json';
import { facts } from './facts';
import { tell } from './line';

interface CacheOptions {
  readonly key?: unknown;
  /** With 0 a value never gets too old. */
  readonly ttlMs?: number;
  readonly loader?: unknown;
}

interface Store {
  readonly get: (key: string) => Promise<unknown>;
  readonly set: (key: string, value: string) => Promise<unknown>;
}

/** The phone keeps what begins with it apart for each account and computer. */
export const SDK_CACHE_PREFIX = '__orvo_cache_v1.';
const REST_MS = 15_000;

const stats = { hit: 0, miss: 0, staleServe: 0, loaderFail: 0, loaderCalls: 0 };
const loads = new Map<string, Promise<unknown>>();
const failures = new Map<string, { readonly at: number; readonly error: unknown }>();

function load(key: string, loader: () => unknown, store: Store): Promise<unknown> {
  const running = loads.get(key);
  if (running !== undefined) return running;
  stats.miss++;
  stats.loaderCalls++;
  const begin = async () => {
    try {
      const value = await Promise.resolve().then(loader);
      failures.delete(key);
      await store.set(SDK_CACHE_PREFIX + key, JSON.stringify({ t: Date.now(), v: value }));
      return value;
    } catch (error) {
      stats.loaderFail++;
      failures.set(key, { at: Date.now(), error });
      throw error;
    } finally {
      loads.delete(key);
    }
  };
  const started = begin();
  loads.set(key, started);
  return started;
}

async function find(key: string, ttlMs: number, loader: () => unknown, store: Store): Promise<unknown> {
  const { t, v } = fieldsOf(parseJson((await store.get(SDK_CACHE_PREFIX + key)) as string | null));
  const hasOld = isNumber(t);
  const old = () => {
    stats.staleServe++;
    return v;
  };
  if (hasOld && (ttlMs <= 0 || Date.now() - t < ttlMs)) {
    stats.hit++;
    return v;
  }
  if (hasOld && facts.OrvoMobile?.online === false) return old();
  const failure = failures.get(key);
  if (failure !== undefined && Date.now() - failure.at < REST_MS) {
    if (hasOld) return old();
    stats.loaderFail++;
    throw failure.error;
  }
  try {
    return await load(key, loader, store);
  } catch (error) {
    if (hasOld) return old();
    throw error;
  }
}

export async function cached({ key, ttlMs = 0, loader }: CacheOptions, store: Store): Promise<unknown> {
  if (!isName(key) || typeof loader !== 'function') throw new Error('storageCache 需要 {key, ttlMs, loader}');
  try {
    return await find(key, ttlMs, loader as () => unknown, store);
  } finally {
    tell('scStats', { stats });
  }
}
