// Files between the phone and the computer, each named by the SHA-256 of its content. They take direct roads only; what is on the
// phone's shelf needs none.
import { tellUser } from '../../../../lib/coded-error';
import { RequestBudget } from '../../../../lib/request-budget';
import { isSha256 } from '../../../../lib/sha256';
import { createSingleFlight } from '../../../../lib/single-flight';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { addressAtHome, type Carrier, carrierOf } from './carrier';
import { fetchFile } from './fetch-file';
import { refusalText } from './model/way-words';
import { sendFile, type FileToSend } from './send-file';
import type { Shelf, Staged } from './shelf';

interface SendOptions {
  readonly signal?: AbortSignal;
  /** Even if the computer has had the same file before. */
  readonly forceNewStaging?: boolean;
  /** Whether the computer makes it an asset, with an id of its own. Default: yes. */
  readonly promote?: boolean;
  /** Bytes that have gone so far. */
  readonly onSent?: (bytes: number) => void;
}

/** What a page of a mini app may put on the shelf as data. */
const FILE_PUT_MAX_BYTES = 262_144;

interface Assets {
  /** How much lies on the phone, and for whom. */
  use: Shelf['use'];
  /** Its size when it is on the phone; null when it is not. */
  probeLocal(id: string): Promise<number | null>;
  /**
   * Where the file lies on the phone (`largeFiles`), fetched first if need be. `owner`: who uses it; `load`: how its pieces are read, where
   * the reader has to prove that it may.
   */
  ensureLocal(id: string, owner?: string, load?: Carrier['downloadSlice']): Promise<string>;
  /**
   * An address under which an image view or a player finds the file at once. At home that is the computer itself, and the address holds for
   * a while only: `anew` asks for another one.
   */
  address(id: string, mime: string, options?: { readonly owner?: string; readonly anew?: boolean }): Promise<string>;
  uploadPicked(file: FileToSend, options?: SendOptions): Promise<Staged>;
  /** Puts what the phone has made on the shelf; `stays`: it is never deleted to make room for others. */
  putLocal(bytes: Uint8Array, owner: string, stays?: boolean): Promise<{ readonly assetId: string; readonly size: number }>;
}

export function createAssetChannel(core: Core, ask: Ask<'computer'>): Assets {
  const { shelf, platform } = core.deps;
  const { largeFiles } = platform;
  const loads = createSingleFlight<string>();
  /** A row that comes back into sight shows its picture at once. */
  const addresses = new Map<string, { readonly home: string | undefined; readonly url: string }>();

  const check = (id: string) => {
    if (!isSha256(id)) throw tellUser('资产引用非法', { code: 'invalid_asset' });
  };
  /** What carries a file on the road of the moment. */
  const carrierFor = (job: ReturnType<Core['captureAssetScope']>, owner: string, otherwise: string) => {
    const carrier = carrierOf(core, ask, job, owner);
    if (carrier !== null) return carrier;
    const isRelayed = job.road === 'relay' || job.road === 'tunnel';
    const why = isRelayed || job.road === 'lan' || job.road === 'direct' ? otherwise : refusalText(job.road);
    throw tellUser(why, { code: 'not_available_on_relay' });
  };

  const ensureLocal = async (id: string, owner = 'session-image', load?: Carrier['downloadSlice']): Promise<string> => {
    check(id);
    const here = await shelf.find(id, owner);
    if (here !== null) return here;
    const job = core.captureAssetScope();
    const carrier = load === undefined ? carrierFor(job, owner, '文件未缓存，连接WiFi或P2P后可用') : { downloadSlice: load };
    const uri = await loads.join(id, () => fetchFile(id, { shelf, largeFiles, carrier, job, owner }));
    // Whoever joined is a user of its own.
    return (await shelf.find(id, owner)) ?? uri;
  };

  return {
    async probeLocal(id) {
      check(id);
      return shelf.probe(id);
    },
    ensureLocal,
    use: shelf.use,
    async address(id, mime, { owner = 'session-image', anew = false } = {}) {
      check(id);
      const here = await shelf.find(id, owner);
      if (here !== null) return largeFiles.address(here, mime);
      const job = core.captureAssetScope();
      if (job.road === 'lan') {
        const home = core.read().runtimeConfig.lanBaseUrl;
        const known = addresses.get(id);
        if (known !== undefined && known.home === home && !anew) return known.url;
        const { url } = await addressAtHome(core, ask, job, id, owner);
        addresses.set(id, { home, url });
        return url;
      }
      return largeFiles.address(await ensureLocal(id, owner), mime);
    },
    async uploadPicked(source, { signal, forceNewStaging = false, promote = true, onSent = () => undefined } = {}) {
      const owner = core.cacheOwner();
      if (owner === null) throw tellUser(deviceCopy().attachments.cannotUpload, { code: 'asset_scope_unavailable' });
      const carrying = core.captureAssetScope();
      const budget = new RequestBudget(core.clock, Infinity, [carrying.signal, signal]);
      const job = { ...carrying, signal: budget.signal };
      try {
        const refusal = '文件上传只走 LAN/蜂窝直连(不经云端中转);切到 WiFi 或蜂窝直连后重试';
        const carrier = carrierFor(job, 'session-attach', refusal);
        return await sendFile(source, { shelf, carrier, job, owner, forceNewStaging, promote, onSent }, ask);
      } catch (error) {
        // What was cut off with its road says so: it can go on over the next one.
        throw carrying.caught(error);
      } finally {
        budget.dispose();
      }
    },
    async putLocal(bytes, owner, stays = true) {
      if (bytes.length > FILE_PUT_MAX_BYTES) throw tellUser('filePut超过256KiB，请使用文件句柄', { code: 'too_large' });
      const assetId = await platform.digest.bytes(bytes);
      await loads.join(`put:${assetId}`, async () => {
        if ((await shelf.find(assetId, owner)) !== null) return stays ? shelf.retain(assetId) : undefined;
        await shelf.drop(assetId);
        await largeFiles.write(shelf.partOf(assetId), 0, bytes);
        await shelf.publish(assetId, owner, stays);
        return undefined;
      });
      return { assetId, size: bytes.length };
    },
  };
}
