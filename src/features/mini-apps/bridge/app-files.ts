// Files between an app's page, the phone and the computer. A page knows a file of the computer by the SHA-256 of its content, and reads
// it under a random path of its own site: `fetch` works there, and nobody else knows the path.
import { fieldsOf, isText, textOr } from '../../../../lib/json';
import { makeUuid } from '../../../../lib/random';
import { isSha256 } from '../../../../lib/sha256';
import { heavyTransferId } from '../../../../shared/heavy-pool/transfer';
import type { LargeFiles } from '../../../platform/large-files/port';
import type { PickedFile } from '../../../platform/pickers/port';
import type { ReadSite, Served } from '../../../platform/sites/port';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import { appFolder } from '../model/package-record';
import type { AppComputer } from './app-computer';
import { createAssetReader } from './asset-reader';
import type { CallingApp } from './calling-app';
import { Refusal } from './refusal';

/** A file on the computer that the app's own program finds by `stagingRef`. */
interface StagedFile {
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly stagingRef: string;
}

type FileWithName = Pick<PickedFile, 'uri' | 'name' | 'mime'>;

export interface AppFiles {
  /** What the app's site serves besides its package. */
  readonly read: ReadSite;
  /** Where on its site the page finds the file. */
  assetUrl(ref: string): Promise<string>;
  /** Its size when it is on the phone. */
  assetProbe(ref: string): Promise<number | null>;
  /** The place on the phone, for whoever hands it on. */
  local(ref: string): Promise<string>;
  /** What the user has picked. */
  uploadPicked(file: FileWithName): Promise<StagedFile>;
  /** One of the app's own small files, which in a browser lie elsewhere than large ones. */
  stageOwn(file: FileWithName): Promise<StagedFile>;
  filePut(bytes: Uint8Array): Promise<{ readonly assetId: string; readonly size: number }>;
  /** Makes a file whose address the page was given one of the app's own on the computer. */
  filePutUri(address: string, name: string, mime: string): Promise<{ readonly assetId: string; readonly size: number }>;
}

const FILES = '/~file/';
const PIECE_BYTES = 1_048_576;
/** As much as a channel carries at once. */
const DOWN_BYTES = 262_144;
/** A larger file is not fetched as a whole first, but read from the computer where the page wants it: so a video starts at once. */
const WAITED_FOR_BYTES = 4_194_304;

interface GivenFile extends Served {
  readonly ref: string;
}

export function createAppFiles(core: Core, ask: Ask<'computer' | 'assets' | 'pool'>, app: CallingApp, computer: AppComputer): AppFiles {
  const { files, largeFiles, random } = core.deps.platform;
  const { id, working } = app;
  const readPiece = createAssetReader(core, ask, app, computer);
  /** By their paths. */
  const given = new Map<string, GivenFile>();
  const busy = new Set<string>();

  const send = async (file: Parameters<typeof ask.assets.uploadPicked>[0]) => {
    await computer.road();
    // Whether it becomes an asset is for the app to say.
    return ask.assets.uploadPicked(file, { forceNewStaging: true, promote: false, signal: working().signal });
  };

  const stage = async ({ uri, name, mime }: FileWithName, copyTo: LargeFiles['copy']): Promise<StagedFile> => {
    // Always the same places: an upload that was cut off goes on when the user picks the file again, and nothing piles up.
    const places = [0, 1, 2, 3, 4, 5, 6].map((place) => `${largeFiles.directory}app-files/${appFolder(id)}/${place}`);
    const copy = places.find((place) => !busy.has(place));
    if (copy === undefined) throw new Refusal('rpc_busy');
    busy.add(copy);
    try {
      const { size, sha256 } = await copyTo(uri, copy);
      const { stagingRef } = await send({ uri: copy, name, mime, size, sha256 });
      return { name, mime, size, stagingRef };
    } finally {
      await largeFiles.delete(copy);
      busy.delete(copy);
    }
  };

  const local = (ref: string) =>
    heavyTransferId(ref)
      ? ask.pool.filmFile(ref)
      : ask.assets.ensureLocal(ref, id, async (_, offset, uri) => {
          const { size, bytes } = await readPiece(ref, offset, DOWN_BYTES);
          await largeFiles.write(uri, offset, bytes);
          return { size, written: bytes.length };
        });
  const find = async (ref: string): Promise<GivenFile> => {
    if (heavyTransferId(ref)) return { ref, ...(await ask.pool.film(ref)) };
    if ((await ask.assets.probeLocal(ref)) === null) {
      const { size } = await readPiece(ref, 0, 1);
      if (size > WAITED_FOR_BYTES) return { ref, size, bytes: async (offset, length) => (await readPiece(ref, offset, length)).bytes };
    }
    const uri = await local(ref);
    return { ref, size: (await largeFiles.size(uri)) ?? 0, bytes: (offset, length) => largeFiles.read(uri, offset, length) };
  };

  return {
    read: (path) => Promise.resolve(given.get(path) ?? null),
    assetProbe: (ref) => ask.assets.probeLocal(ref),
    local,
    async assetUrl(ref) {
      const known = [...given].find(([, file]) => file.ref === ref)?.[0];
      const path = known ?? FILES + makeUuid(random);
      given.set(path, await find(ref));
      return path;
    },
    uploadPicked: (file) => stage(file, largeFiles.copy),
    stageOwn: (file) =>
      stage(file, async (uri, copy) => {
        const { size = 0 } = files.info(uri) ?? {};
        // A longer one may lie there since the process was ended.
        await largeFiles.delete(copy);
        for (let at = 0; at < size; at += PIECE_BYTES) await largeFiles.write(copy, at, files.readBytes(uri, at, PIECE_BYTES));
        return { size, sha256: await largeFiles.hashFile(copy) };
      }),
    filePut: (bytes) => ask.assets.putLocal(bytes, id),
    async filePutUri(address, name, mime) {
      const file = given.get(address.slice(Math.max(0, address.indexOf(FILES))));
      if (file === undefined) throw new Refusal('rpc_bad_params');
      const { ref: sha256, size } = file;
      const { stagingRef } = await send({ uri: await local(sha256), name, mime, size, sha256 });
      const { take } = working();
      const context = fieldsOf(take(await ask.computer.send((calls) => calls.appAssetContext(id, stagingRef))));
      const { ok, grant } = context;
      if (ok !== true || !isText(grant)) throw new Refusal('asset_unavailable', textOr(context['error'], 'asset_context_unavailable'));
      const reply = fieldsOf(take(await ask.computer.send((calls) => calls.appAssetPromote(id, stagingRef, grant))));
      const { ref } = fieldsOf(reply['file']);
      if (reply['ok'] !== true || !isSha256(ref)) throw new Refusal('asset_unavailable', textOr(reply['error'], 'asset_publish_failed'));
      return { assetId: ref, size };
    },
  };
}
