import { expect, it } from 'vitest';
import { createMemoryRuntime } from '../../../tests/memory-runtime';
import { owner as ownerKey } from '../../../tests/sample-draft';
import type { FileEntries } from '../../platform/files/file-tree';
import type { ReceivedFile } from '../../platform/received-files/port';
import { createStorageProcess, type StorageFault } from '../../platform/storage-faults';

const target = { ownerKey, key: 'home:/w' };
const always = () => true;

interface Handed {
  readonly name: string;
  readonly text: string;
  /** The phone cannot read it, or has no room for it. */
  readonly isLost?: boolean;
  readonly size?: number;
}

/** A phone to which another app has handed two files; each `start` is the next run of the app on it. */
function phone() {
  const texts = new Map<string, string>();
  const files: FileEntries = new Map();
  let waiting: readonly Handed[] = [];
  let last = waiting;
  let copies = 0;
  const share = (...handed: readonly Handed[]) => {
    waiting = last = handed;
  };
  share({ name: 'plan.pdf', text: 'plan.pdf' }, { name: '', text: '' });
  const start = (fault?: (place: string) => StorageFault | undefined) => {
    const process = createStorageProcess(({ kind, key }) => (kind === 'change' ? fault?.(key) : undefined));
    const received = {
      isWaiting: () => waiting.length > 0,
      take(): Promise<readonly ReceivedFile[]> {
        copies++;
        return Promise.resolve(
          waiting.map(({ name, text, isLost = false, size = text.length }, at) => {
            const uri = `${runtime.files.cacheDirectory}copy-${copies}-${at}`;
            if (!isLost) runtime.files.writeText(uri, text);
            return { uri: isLost ? null : uri, from: `content://mail/${at}`, name, mime: 'application/pdf', size };
          }),
        );
      },
      clear() {
        waiting = [];
      },
    };
    const runtime = createMemoryRuntime(undefined, {}, { texts, files, process, received });
    const { drafts, sharedFiles } = runtime.deps;
    const inDraft = async () => (await drafts.loadComposerDraft(ownerKey, target.key))?.attachments.map(({ name }) => name) ?? [];
    return { shared: sharedFiles, inDraft };
  };
  return {
    start,
    share,
    /** As when the system ends the app at the wrong moment. */
    handOverAgain() {
      waiting = last;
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

it('takes a file anew when it has changed or could not be taken before, and says when the phone is full', async () => {
  const { start, share } = phone();
  const { shared, inDraft } = start();
  const importAll = async () => {
    const said: string[] = [];
    for (const file of await shared.listSharedFiles())
      await shared.importInto(file, target, always).catch((error: unknown) => said.push(`${file.name}: ${(error as Error).message}`));
    return said;
  };
  const plan = { name: 'plan.txt', text: '10:30' };
  share(plan, { name: 'video.mp4', text: '', isLost: true, size: 2 ** 37 }, { name: 'secret.txt', text: '', isLost: true });
  expect(await importAll()).toEqual(['video.mp4: 手机存储空间不足，请清理后重新分享', 'secret.txt: 文件接收失败，请重新分享']);
  share({ ...plan, text: '11:45' }, { name: 'video.mp4', text: 'a film' }, { name: 'secret.txt', text: 'hush' });
  expect([await importAll(), await shared.listSharedFiles()]).toEqual([[], []]);
  expect(await inDraft()).toEqual(['plan.txt', 'plan.txt', 'video.mp4', 'secret.txt']);
});
