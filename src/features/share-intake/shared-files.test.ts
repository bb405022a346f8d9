import { expect, it } from 'vitest';
import { createMemoryRuntime } from '../../../tests/memory-runtime';
import { owner as ownerKey } from '../../../tests/sample-draft';
import type { FileEntries } from '../../platform/files/file-tree';
import type { ReceivedFile } from '../../platform/received-files/port';
import { createStorageProcess, type StorageFault } from '../../platform/storage-faults';

const target = { ownerKey, key: 'home:/w' };
const always = () => true;

/** A phone to which another app has handed two files; each `start` is the next run of the app on it. */
function phone() {
  const texts = new Map<string, string>();
  const files: FileEntries = new Map();
  let isWaiting = true;
  let copies = 0;
  const start = (fault?: (place: string) => StorageFault | undefined) => {
    const process = createStorageProcess(({ kind, key }) => (kind === 'change' ? fault?.(key) : undefined));
    const received = {
      isWaiting: () => isWaiting,
      take(): Promise<readonly ReceivedFile[]> {
        copies++;
        return Promise.resolve(
          ['plan.pdf', ''].map((name, at) => {
            const uri = `${runtime.files.cacheDirectory}copy-${copies}-${at}`;
            runtime.files.writeText(uri, name);
            return { uri, from: `content://mail/${at}`, name, mime: 'application/pdf', size: name.length };
          }),
        );
      },
      clear() {
        isWaiting = false;
      },
    };
    const runtime = createMemoryRuntime(undefined, {}, { texts, files, process, received });
    const { drafts, sharedFiles } = runtime.deps;
    const inDraft = async () => (await drafts.loadComposerDraft(ownerKey, target.key))?.attachments.map(({ name }) => name) ?? [];
    return { shared: sharedFiles, inDraft };
  };
  return {
    start,
    /** As when the app is opened from the recent apps. */
    handOverAgain() {
      isWaiting = true;
    },
    loseCopies() {
      for (const path of files.keys()) if (path.endsWith('.bin')) files.delete(path);
    },
  };
}

it('puts each shared file into the draft once, whenever the app ends on the way', async () => {
  const { start, handOverAgain } = phone();
  // Dies after so many changes on disk, until one run comes through.
  let runs = 0;
  for (let left = 0, isDone = false; !isDone; left++) {
    let changes = 0;
    const { shared } = start(() => (changes++ >= left ? 'fail' : undefined));
    try {
      for (const file of await shared.listSharedFiles()) await shared.importInto(file, target, always);
      isDone = true;
    } catch {
      runs++;
    }
  }
  expect(runs).toBeGreaterThan(5);
  const next = start();
  expect([await next.shared.listSharedFiles(), await next.inDraft()]).toEqual([[], ['plan.pdf', '未命名文件']]);
  handOverAgain();
  for (const file of await next.shared.listSharedFiles()) await next.shared.importInto(file, target, always);
  expect(await next.inDraft()).toEqual(['plan.pdf', '未命名文件']);
});

it('keeps a file for the workspace that it began to go to, and gives up what is removed', async () => {
  const { start } = phone();
  const { shared, inDraft } = start();
  const [plan, other] = await shared.listSharedFiles();
  if (plan === undefined || other === undefined) throw new Error('nothing was received');
  let asked = 0;
  await expect(shared.importInto(plan, target, () => asked++ < 2)).rejects.toThrow('账号或工作区已变化');
  await expect(shared.importInto(plan, { ownerKey, key: 'home:/x' }, always)).rejects.toThrow('已关联其他工作区');
  await shared.cancelFile(plan);
  await shared.importInto(other, target, always);
  expect([await shared.listSharedFiles(), await inDraft()]).toEqual([[], ['未命名文件']]);
});

it('lets go of what was handed over only when the copy in the draft is whole', async () => {
  const { start, loseCopies } = phone();
  let isInDraft = false;
  const { shared } = start((place) => {
    isInDraft ||= place.startsWith('orvo.mobile.draft.v1.');
    return isInDraft && place.includes('shared-files.json') ? 'fail' : undefined;
  });
  const [plan] = await shared.listSharedFiles();
  if (plan === undefined) throw new Error('nothing was received');
  await expect(shared.importInto(plan, target, always)).rejects.toThrow('文件已加入草稿');
  loseCopies();
  const next = start().shared;
  await expect(next.importInto(plan, target, always)).rejects.toThrow('draft_attachment_missing_or_changed');
  expect((await next.listSharedFiles()).map(({ name }) => name)).toContain('plan.pdf');
});
