// What other apps have handed over, until it lies in a draft. Each file goes through the same steps, and each step can be repeated:
//
//   received: copied and listed ──▶ bound to one draft ──▶ in the draft ──▶ no longer listed
//
// So a file is in its draft once, whenever the app ends in between.
import { codedError, tellUser } from '../../../lib/coded-error';
import { isRecord, isText, isWhole, parseJson, type Unchecked } from '../../../lib/json';
import { createListeners } from '../../../lib/listeners';
import { createSerialQueue } from '../../../lib/serial-queue';
import { sha256HexOfText } from '../../../lib/sha256';
import { loadStateFile, saveStateFile } from '../../../lib/state-file';
import type { Files } from '../../platform/files/port';
import type { LargeFiles } from '../../platform/large-files/port';
import type { ReceivedFiles } from '../../platform/received-files/port';
import type { Drafts } from '../control-plane/prompts/drafts/create-drafts';
import { FREE_MARGIN_BYTES } from '../control-plane/prompts/drafts/model/lease';

/** The draft that a file goes into. */
export interface ShareTarget {
  readonly ownerKey: string;
  readonly key: string;
}

export interface SharedFile {
  readonly id: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly uri: string;
  /** Once it has begun to go there. */
  readonly target?: ShareTarget;
  /** It did not arrive whole. */
  readonly isBroken?: boolean;
}

interface SharedFilesDeps {
  readonly received: ReceivedFiles;
  readonly files: Files;
  readonly largeFiles: LargeFiles;
  readonly drafts: Drafts;
}

function isSharedFile(value: unknown): value is SharedFile {
  if (!isRecord(value)) return false;
  const { id, name, mime, size, uri, target }: Unchecked<SharedFile> = value;
  const isTarget = isRecord(target) && isText(target['ownerKey']) && isText(target['key']);
  return isText(id) && isText(name) && isText(mime) && isWhole(size) && isText(uri) && (target === undefined || isTarget);
}

const sameShareTarget = (a: ShareTarget, b: ShareTarget) => a.ownerKey === b.ownerKey && a.key === b.key;

export type SharedFiles = ReturnType<typeof createSharedFiles>;

export function createSharedFiles({ received, files, largeFiles, drafts }: SharedFilesDeps) {
  const place = `${files.documentDirectory}shared-files.json`;
  const queue = createSerialQueue();
  const changed = createListeners<void>();

  const load = async (): Promise<readonly SharedFile[]> => {
    await files.ready();
    const known = parseJson(loadStateFile(files, place));
    return Array.isArray(known) ? known.filter(isSharedFile) : [];
  };
  const save = async (list: readonly SharedFile[]) => {
    saveStateFile(files, place, JSON.stringify(list));
    await files.flushed();
    changed.tell();
  };
  const put = async (file: SharedFile) => save((await load()).map((one) => (one.id === file.id ? file : one)));
  const forget = async ({ id, uri }: SharedFile) => {
    await save((await load()).filter((one) => one.id !== id));
    await largeFiles.delete(uri);
  };
  const attachmentOf = async ({ ownerKey, key }: ShareTarget, { id }: SharedFile) =>
    (await drafts.loadComposerDraft(ownerKey, key))?.attachments.find(({ shareImportId }) => shareImportId === id);

  const receive = async () => {
    if (!received.isWaiting()) return;
    const list = new Map((await load()).map((file) => [file.id, file]));
    for (const { uri: copy, from, name, mime, size } of await received.take()) {
      // The system hands the same delivery over once more when the app ends before it is cleared: by this name it is known.
      // What has been written anew since is another file.
      const lost = sha256HexOfText(from);
      const id = copy === null ? lost : sha256HexOfText(JSON.stringify([from, name, mime, await largeFiles.hashFile(copy)]));
      if (list.has(id)) continue;
      const uri = `${largeFiles.directory}shared/${id}`;
      const file = { id, name: name || '未命名文件', mime: mime || 'application/octet-stream', size, uri };
      if (copy !== null) {
        await largeFiles.move(copy, uri);
        // It could not be read, or had no room, the last time.
        list.delete(lost);
      }
      list.set(id, copy === null ? { ...file, isBroken: true } : file);
    }
    await save(Array.from(list.values()));
    // It deletes every copy that is left.
    received.clear();
  };

  /** Its failures tell of a full phone where that is the reason. */
  const copyToDraft = async ({ ownerKey, key }: ShareTarget, { id, uri, size, isBroken }: SharedFile) => {
    try {
      if (isBroken === true) throw tellUser('文件接收失败，请重新分享');
      return await drafts.retainDraftAttachmentBytes(ownerKey, key, uri, size, id);
    } catch (cause) {
      if ((await largeFiles.availableBytes()) > size + FREE_MARGIN_BYTES) throw cause;
      throw tellUser('手机存储空间不足，请清理后重新分享', { cause });
    }
  };

  const importFile = async (file: SharedFile, target: ShareTarget, isWanted: () => boolean) => {
    const check = () => {
      if (!isWanted()) throw tellUser('账号或工作区已变化，请切回原工作区后重试');
    };
    check();
    if (file.target !== undefined && !sameShareTarget(file.target, target))
      throw tellUser('此文件已关联其他工作区，请切回原工作区或重新分享');
    if (file.target === undefined) await put({ ...file, target });
    const { ownerKey, key } = target;
    const known = await attachmentOf(target, file);
    check();
    if (known === undefined) {
      const localRef = await copyToDraft(target, file);
      check();
      const { name, mime, size, id: shareImportId } = file;
      const attachment = { stagingId: '', name, mime, size, kind: 'file', localRef, shareImportId } as const;
      await drafts.changeComposerDraft(ownerKey, key, { kind: 'attachment', attachment });
    } else if (known.localRef === undefined) throw codedError('draft_attachment_missing_or_changed');
    // What was handed over goes with the next line: the draft's own copy must be whole.
    else await drafts.resolveDraftAttachmentBytes(known.localRef);
    await forget(file).catch((cause: unknown) => {
      throw tellUser('文件已加入草稿，接收记录稍后重试清理', { cause });
    });
  };

  return {
    subscribeSharedFiles: changed.add,
    /** Takes over what has just been handed to the app, and answers all that waits. */
    listSharedFiles: (): Promise<readonly SharedFile[]> =>
      queue.run(async () => {
        await receive();
        return load();
      }),
    /** Puts the file into the draft. Its failures keep it listed. */
    importInto: (file: SharedFile, target: ShareTarget, isWanted: () => boolean): Promise<void> =>
      queue.run(async () => {
        const now = (await load()).find(({ id }) => id === file.id);
        if (now !== undefined) await importFile(now, target, isWanted);
      }),
    /** What has reached a draft stays there. */
    cancelFile: (file: SharedFile): Promise<void> =>
      queue.run(async () => {
        const now = (await load()).find(({ id }) => id === file.id);
        if (now === undefined) return;
        const { target } = now;
        const copy = target && (await drafts.findShareImport(target.ownerKey, target.key, now.id));
        if (target !== undefined && copy && (await attachmentOf(target, now)) === undefined)
          await drafts.releaseDraftAttachmentBytes(copy, target.key);
        await forget(now);
      }),
  };
}
