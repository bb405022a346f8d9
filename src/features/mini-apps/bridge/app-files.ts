// Files between an app's page, the phone and the computer. A page knows a file of the computer by the SHA-256 of its content, and reads
// it under a random path of its own site: `fetch` works there, and nobody else knows the path.
import { fieldsOf, isText, textOr } from '../../../../lib/json';
import { isSha256 } from '../../../../lib/sha256';
import { makeUuid } from '../../../../lib/random';
import type { LargeFiles } from '../../../platform/large-files/port';
import type { PickedFile } from '../../../platform/pickers/port';
import type { ReadSite } from '../../../platform/sites/port';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import { appFolder } from '../model/package-record';
import type { AppComputer } from './app-computer';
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
  /** Where on its site the page finds the file, which is fetched first if need be. */
  address(ref: string): Promise<string>;
  /** Its size when it is on the phone. */
  probe(ref: string): Promise<number | null>;
  /** The place on the phone, for whoever hands it on. */
  local(ref: string): Promise<string>;
  /** What the user has picked. */
  stage(file: FileWithName): Promise<StagedFile>;
  /** One of the app's own small files, which in a browser lie elsewhere than large ones. */
  stageOwn(file: FileWithName): Promise<StagedFile>;
  put(bytes: Uint8Array): Promise<{ readonly assetId: string; readonly size: number }>;
  /** Makes a file whose address the page was given one of the app's own on the computer. */
  publish(address: string, name: string, mime: string): Promise<{ readonly assetId: string; readonly size: number }>;
}

const FILES = '/~file/';
const PIECE_BYTES = 1_048_576;

export function createAppFiles(core: Core, ask: Ask<'computer' | 'assets'>, { id, working }: CallingApp, { road }: AppComputer): AppFiles {
  const { files, largeFiles, random } = core.deps.platform;
  const given = new Map<string, { readonly ref: string; readonly uri: string }>();
  const busy = new Set<string>();

  const send = async (file: Parameters<typeof ask.assets.send>[0]) => {
    await road();
    return ask.assets.send(file, { anew: true, signal: working().signal });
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

  return {
    async read(path) {
      const file = given.get(path);
      const size = file === undefined ? null : await largeFiles.size(file.uri);
      if (file === undefined || size === null) return null;
      return { size, bytes: (offset, length) => largeFiles.read(file.uri, offset, length) };
    },
    probe: (ref) => ask.assets.probe(ref),
    local: (ref) => ask.assets.file(ref, id),
    async address(ref) {
      const uri = await ask.assets.file(ref, id);
      const known = [...given].find(([, file]) => file.ref === ref)?.[0];
      const path = known ?? FILES + makeUuid(random);
      given.set(path, { ref, uri });
      return path;
    },
    stage: (file) => stage(file, largeFiles.copy),
    stageOwn: (file) =>
      stage(file, async (uri, copy) => {
        const { size = 0 } = files.info(uri) ?? {};
        // A longer one may lie there since the process was ended.
        await largeFiles.delete(copy);
        for (let at = 0; at < size; at += PIECE_BYTES) await largeFiles.write(copy, at, files.readBytes(uri, at, PIECE_BYTES));
        return { size, sha256: await largeFiles.sha256(copy) };
      }),
    put: (bytes) => ask.assets.put(bytes, id),
    async publish(address, name, mime) {
      const file = given.get(address.slice(Math.max(0, address.indexOf(FILES))));
      const size = file === undefined ? null : await largeFiles.size(file.uri);
      if (file === undefined || size === null) throw new Refusal('rpc_bad_params');
      const { stagingRef } = await send({ uri: file.uri, name, mime, size, sha256: file.ref });
      const { take } = working();
      const context = fieldsOf(take(await ask.computer.write((computer) => computer.appAssetContext(id, stagingRef))));
      const { ok, grant } = context;
      if (ok !== true || !isText(grant)) throw new Refusal('asset_unavailable', textOr(context['error'], 'asset_context_unavailable'));
      const reply = fieldsOf(take(await ask.computer.write((computer) => computer.appAssetPromote(id, stagingRef, grant))));
      const { ref } = fieldsOf(reply['file']);
      if (reply['ok'] !== true || !isSha256(ref)) throw new Refusal('asset_unavailable', textOr(reply['error'], 'asset_publish_failed'));
      return { assetId: ref, size };
    },
  };
}
