/*
 * Plays the life of a draft and its attached files through sends, moves between workspaces and
 * sudden ends of the app. Two maps stand for the phone's storage, and each `start()` builds new
 * stores over the same maps, so a second call within a test is a restart that knows just what was
 * saved. A fault given to `start()` makes a chosen change fail or ends the run there, and a later
 * start without a fault shows what is left. The outcome is judged by the answers, the error codes
 * and the number of `.bin` files.
 */
import { beforeEach, expect, it } from 'vitest';
import { messageOf } from '../../../../../lib/coded-error';
import { createManualClock } from '../../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../../lib/random';
import { owner, scope } from '../../../../../tests/sample-draft';
import { createMemoryContentCache } from '../../../../platform/content-cache/memory';
import { memoryDigest } from '../../../../platform/digest/memory';
import type { FileEntries } from '../../../../platform/files/file-tree';
import { createMemoryFiles } from '../../../../platform/files/memory';
import { createMemoryLargeFiles } from '../../../../platform/large-files/memory';
import { createStorageProcess } from '../../../../platform/storage-faults';
import type { StorageFault } from '../../../../platform/storage-faults';
import { buildSnapshotOwner } from '../../core/snapshot-owner';
import { OUTBOX_KEY } from '../../storage/content-cache-store';
import { createOutboxStore } from '../../storage/outbox-store';
import { createOutboxComposerMetadata, restoreOutboxComposer } from '../model/outbox-composer';
import type { OutboxEntry } from '../model/outbox-entry';
import { toPromptAttachment } from '../model/prompt-attachment';
import type { AttachmentLease, ComposerAttachment } from '../model/prompt-attachment';
import { createDrafts } from './create-drafts';
import { resolveDraftByteLocation } from './model/lease-place';

const key = 'home:/w';
const picked = 'file:///picked.pdf';

/**
 * Filled anew before each test. A test that wants an untouched phone in between has to clear both
 * maps itself.
 */
let texts: Map<string, string>;
let entries: FileEntries;
beforeEach(() => {
  texts = new Map();
  entries = new Map();
});

/** The next run of the app on the same phone. */
function start({ fault, freeBytes = 2 ** 36 }: { fault?: (key: string) => StorageFault | undefined; freeBytes?: number } = {}) {
  // Reads never meet a fault: `fault` is asked about changes alone, so a test can count them
  // without the reads in between.
  const process = createStorageProcess(({ kind, key: place }) => (kind === 'change' ? fault?.(place) : undefined));
  const contentCache = createMemoryContentCache(texts, process);
  const files = createMemoryFiles(entries, process, { freeBytes: () => freeBytes });
  const outbox = createOutboxStore({ read: contentCache.readContentCache, write: contentCache.writeContentCache }, contentCache.takeTurn);
  // The text has 6 bytes, which is the size that the tests pass along. It is written again on a
  // restart if a test has deleted it.
  if (files.info(picked) === null) files.writeText(picked, 'a plan');
  // The random seed is the number of stored files, so a start that finds more files than the last
  // one draws from another seed.
  const drafts = createDrafts({
    contentCache,
    files: createMemoryLargeFiles(files, memoryDigest),
    loadOutbox: outbox.loadOutbox,
    clock: createManualClock(),
    random: createSeededRandom(entries.size),
  });
  return { ...drafts, files, outbox, copies: () => Array.from(entries.keys()).filter((path) => path.endsWith('.bin')) };
}

const attach = (localRef: AttachmentLease, stagingId = ''): ComposerAttachment => ({
  stagingId,
  name: 'plan.pdf',
  mime: 'application/pdf',
  size: localRef.size,
  kind: 'file',
  localRef,
});
const cursor = { start: 0, end: 0 };

it('keeps an attached file over restarts and through a send, until the prompt has arrived', async () => {
  const first = start();
  const localRef = await first.retainDraftAttachmentBytes(owner, key, picked, 6);
  // From here on the draft has to live from its own copy, because the file that the user picked is
  // gone.
  first.files.delete(picked);
  // The blanks are there on purpose: the prompt below says 'see', and both checks on the way
  // compare the trimmed text.
  await first.saveComposerDraft(owner, key, { text: ' see ', attachments: [attach(localRef, 'staging:1')], selection: cursor });

  const second = start();
  expect(await second.recoverDraftAttachmentBytes()).toEqual({ removed: 0, preserved: 1, unknown: 0 });
  const draft = await second.loadComposerDraft(owner, key);
  expect((await second.resolveDraftAttachmentBytes(localRef)).sha256).toBe(draft?.attachments[0]?.localRef?.sha256);

  const handoff = await second.prepareDraftHandoff(owner, key, {
    text: ' see ',
    attachments: [attach(localRef, 'staging:1')],
    selection: cursor,
  });
  const attachments = handoff.attachments.map(toPromptAttachment);
  const prompt: OutboxEntry = { sessionId: 's1', clientRequestId: 'r1', text: 'see', ts: 1, attachments, scope, payloadVersion: 1 };
  // No prompt is saved yet, so the check at the start refuses. It comes before a copy is retained
  // or the draft is touched, which is why the same handoff still works two steps later.
  await expect(second.consumeDraftHandoff(handoff, 'r1')).rejects.toThrow('draft_outbox_unverified');
  await second.outbox.saveOutboxEntry({ ...prompt, composer: createOutboxComposerMetadata(handoff) });
  expect(await second.consumeDraftHandoff(handoff, 'r1')).toBe(true);
  expect(await second.loadComposerDraft(owner, key)).toBeNull();

  const third = start();
  // The draft is gone by now, so it is the saved prompt that keeps the copy from being cleared
  // away.
  expect(await third.recoverDraftAttachmentBytes()).toMatchObject({ preserved: 1 });
  const [saved] = await third.outbox.loadOutbox();
  expect(saved && restoreOutboxComposer(saved)).toEqual({
    ...handoff,
    text: 'see',
    attachments: [{ ...attach(localRef, 'staging:1'), submitted: true, needsRestage: false }],
  });
  // This was the last hold on the copy, so the file goes with it.
  await third.releaseOutboxAttachmentBytes(owner, 'r1');
  expect(third.copies()).toEqual([]);
});

it('lets a prompt go although the phone could not note that its draft is done with the file', async () => {
  let isSent = false;
  const { outbox, ...drafts } = start({ fault: () => (isSent ? 'fail' : undefined) });
  // The 'sent' news comes after the draft has been removed. From that moment every change fails,
  // which hits the release of the draft's hold on the file; `consumeDraftHandoff` swallows that
  // error and still answers true.
  drafts.subscribeComposerDraft(owner, key, ({ kind }) => {
    isSent = kind === 'sent';
  });
  const attachments = [attach(await drafts.retainDraftAttachmentBytes(owner, key, picked, 6), 'staging:1')];
  const content = { text: 'see', attachments, selection: cursor };
  await drafts.saveComposerDraft(owner, key, content);
  const handoff = await drafts.prepareDraftHandoff(owner, key, content);
  const prompt = { sessionId: 's1', clientRequestId: 'r1', text: 'see', ts: 1, scope, payloadVersion: 1 };
  await outbox.saveOutboxEntry({ ...prompt, attachments: attachments.map(toPromptAttachment) });
  expect(await drafts.consumeDraftHandoff(handoff, 'r1')).toBe(true);
  // Shows that the faults were really switched on; otherwise the test would pass without having
  // tried anything.
  expect(isSent).toBe(true);
});

it('goes along to another workspace with its files, unless something is written there or it is just being sent', async () => {
  const { carryHomeDraft, ...drafts } = start();
  const identity = { ...scope, deviceId: 'pc' };
  const ownerOf = (workspacePath: string) => buildSnapshotOwner({ ...identity, workspacePath });
  const contentOf = async (path: string) => {
    const draft = await drafts.loadComposerDraft(ownerOf(path), `home:${path}`);
    return draft && [draft.text, draft.attachments.map(({ name }) => name)];
  };
  const localRef = await drafts.retainDraftAttachmentBytes(owner, key, picked, 6);
  await drafts.saveComposerDraft(owner, key, { text: 'look', attachments: [attach(localRef)], selection: cursor });
  // Something is written at the target, so the first carry must leave both drafts as they are.
  await drafts.saveComposerDraft(ownerOf('/full'), 'home:/full', { text: 'mine', attachments: [], selection: cursor });

  await carryHomeDraft(identity, '/w', '/full');
  expect([await contentOf('/w'), await contentOf('/full')]).toEqual([
    ['look', ['plan.pdf']],
    ['mine', []],
  ]);
  // The promise runs its function at once, so `endSend` is already the real resolver when it is
  // called below.
  let endSend = () => undefined as void;
  void drafts.settling(key, new Promise<void>((resolve) => (endSend = resolve)));
  const carried = carryHomeDraft(identity, '/w', '/x');
  // Lets all pending promise steps run. A carry that did not wait for the send would have reached
  // '/x' by now.
  await new Promise(setImmediate);
  expect(await contentOf('/x')).toBeNull();
  endSend();
  await carried;
  expect([await contentOf('/w'), await contentOf('/x')]).toEqual([null, ['look', ['plan.pdf']]]);
  // The draft has moved, yet there is still one copy of its file, and the next start finds it in
  // use.
  expect(drafts.copies()).toHaveLength(1);
  expect(await start().recoverDraftAttachmentBytes()).toEqual({ removed: 0, preserved: 1, unknown: 0 });
});

it('has each word and file in one of the two workspaces, whenever the app ends on the way', async () => {
  const identity = { ...scope, deviceId: 'pc' };
  let changes = 0;
  // Ends the app before change 0, then before change 1, and so on. If a carry makes 5 changes, the
  // round with `last` 5 meets no fault and leaves `changes` at 5, so the loop stops after this one
  // undisturbed round.
  for (let last = 0; last <= changes; last++) {
    texts.clear();
    entries.clear();
    const first = start();
    const localRef = await first.retainDraftAttachmentBytes(owner, key, picked, 6);
    await first.saveComposerDraft(owner, key, { text: 'look', attachments: [attach(localRef)], selection: cursor });
    // The count of the round before must not leak in, or the fault would strike at the wrong
    // change.
    changes = 0;
    const { carryHomeDraft } = start({ fault: () => (changes++ === last ? 'end-before' : undefined) });
    // Two pages of a browser do it at the same moment.
    const carried = Promise.allSettled([carryHomeDraft(identity, '/w', '/x'), carryHomeDraft(identity, '/w', '/x')]);
    // A carry whose app has ended may never settle, so the test does not insist on waiting for it.
    await Promise.race([carried, new Promise(setImmediate)]);
    const owners = ['/w', '/x'].map((path) => [buildSnapshotOwner({ ...identity, workspacePath: path }), `home:${path}`] as const);
    const found = await Promise.all(owners.map((place) => start().loadComposerDraft(...place)));
    // Both places are counted together: a lost draft would give no text, a doubled one would give
    // 'look' twice. Empty texts are dropped, attachments are not.
    expect([found.flatMap((draft) => draft?.text || []), found.flatMap((draft) => draft?.attachments ?? []).length]).toEqual([['look'], 1]);
  }
});

// Each row changes the saved prompt in one respect and names the refusal that follows. Without a
// model, the prompt would need composer data that repeats the draft's selection, and it has none.
// The last row is accepted, since the owner check compares the computer and not the workspace.
it.each<[string, Partial<OutboxEntry>, string]>([
  ['another text', { text: 'other' }, 'draft_outbox_unverified'],
  ['another computer', { scope: { ...scope, deviceId: 'pc2' } }, 'draft_outbox_owner'],
  ['another attachment', { attachments: [{ stagingRef: 'x' }] }, 'draft_outbox_payload'],
  ['another thinking level', { thinkingLevel: 'high' }, 'draft_outbox_selection'],
  ['no model at all', {}, 'draft_outbox_selection'],
  ['the same model in another workspace', { model: { providerId: 'p', modelId: 'm' }, scope: { ...scope, directory: '/x' } }, ''],
])('gives a draft up only for the prompt that it became: %s', async (_, change, refusal) => {
  const { saveComposerDraft, prepareDraftHandoff, consumeDraftHandoff, loadComposerDraft, outbox } = start();
  const content = { text: 'go', attachments: [], selection: cursor, draftSelection: { model: { providerId: 'p', modelId: 'm' } } };
  await saveComposerDraft(owner, key, content);
  const handoff = await prepareDraftHandoff(owner, key, content);
  await outbox.saveOutboxEntry({ sessionId: 's1', clientRequestId: 'r1', text: 'go', ts: 1, scope, payloadVersion: 1, ...change });
  // Success and refusal both become a text, so one comparison serves all rows.
  expect(await consumeDraftHandoff(handoff, 'r1').then(() => '', messageOf)).toBe(refusal);
  expect((await loadComposerDraft(owner, key)) === null).toBe(refusal === '');
});

it('clears what an end of the app left behind, and nothing that might be needed', async () => {
  // No draft is saved for this copy, so nothing but the outbox could still speak for it.
  await start().retainDraftAttachmentBytes(owner, key, picked, 6);
  // This entry has no scope. The copy is then counted as unknown and stays, although no draft
  // refers to it.
  texts.set(OUTBOX_KEY, JSON.stringify([{ sessionId: 's', clientRequestId: 'r', text: '', ts: 1 }]));
  expect(await start().recoverDraftAttachmentBytes()).toMatchObject({ unknown: 1 });
  texts.set(OUTBOX_KEY, 'torn');
  const blocked = start();
  await expect(blocked.retainDraftAttachmentBytes(owner, key, picked, 6)).rejects.toThrow('outbox_integrity');
  // An unreadable outbox stops the new copy and also spares the old one.
  expect(blocked.copies()).toHaveLength(1);

  texts.delete(OUTBOX_KEY);
  let changes = 0;
  // The path is tested first, so `changes` counts `.bin` files alone, and the third such change is
  // cut off halfway.
  const dying = start({ fault: (place) => (place.endsWith('.bin') && ++changes === 3 ? 'end-half' : undefined) });
  // Not awaited, because a run that has ended may leave this promise open.
  void dying.retainDraftAttachmentBytes(owner, 'home:/x', picked, 6).catch(() => undefined);
  await new Promise(setImmediate);
  expect(dying.copies()).toHaveLength(1);
  const next = start();
  expect(await next.recoverDraftAttachmentBytes()).toEqual({ removed: 1, preserved: 0, unknown: 0 });
  expect(next.copies()).toEqual([]);
});

it('copies a shared file once for each draft', async () => {
  const { retainDraftAttachmentBytes: retain, releaseDraftAttachmentBytes: release, findShareImport, copies, files, ...drafts } = start();
  const first = await retain(owner, key, picked, 6, 'share');
  // The same share for the same draft gives back the first lease. Asking with another size is a
  // conflict, while another draft gets its own copy, which makes two files after four calls.
  expect(await retain(owner, key, picked, 6, 'share')).toEqual(first);
  expect(await findShareImport(owner, key, 'share')).toEqual(first);
  await expect(retain(owner, key, picked, 7, 'share')).rejects.toThrow('draft_share_import_conflict');
  const other = await retain(owner, 'home:/x', picked, 6, 'share');
  expect(copies()).toHaveLength(2);
  // As long as 'a plan', so the size cannot give the change away. With `false` as second argument
  // the same lease resolves in spite of it.
  files.writeText(other.uri, 'a flan');
  await expect(drafts.resolveDraftAttachmentBytes(other)).rejects.toThrow('draft_attachment_missing_or_changed');
  await drafts.resolveDraftAttachmentBytes(other, false);
  await expect(drafts.resolveDraftAttachmentBytes({ ...first, sha256: other.sha256.replace(/./g, '0') })).rejects.toThrow(
    'draft_attachment_owner',
  );
  await release(first, key);
  await release(other, 'home:/x');
  expect(copies()).toEqual([]);
});

it('takes no more than the phone has room for', async () => {
  // This is 2 ** 24 + 5 bytes, far more than the 6 of the file, so the quota asks for room beyond
  // the file itself.
  await expect(start({ freeBytes: 16_777_221 }).retainDraftAttachmentBytes(owner, key, picked, 6)).rejects.toThrow(
    'draft_attachment_quota',
  );
  // The default room of 2 ** 36 bytes would hold this, so the refusal comes from the size limit
  // and not from the quota.
  await expect(start().retainDraftAttachmentBytes(owner, key, picked, 2 ** 32 + 1)).rejects.toThrow('draft_attachment_size');
  const { retainDraftAttachmentBytes: retain, copies } = start();
  // The file has 6 bytes and 5 were announced; the copy made for it must not stay behind.
  await expect(retain(owner, key, picked, 5)).rejects.toThrow('draft_copy_unverified');
  expect(copies()).toEqual([]);
});

it('knows a copy again after the system has moved the app, where it may do so', () => {
  const place = (container: string) =>
    `file:///var/Containers/Data/Application/${container}/Documents/orvo-draft-bytes/${'a'.repeat(64)}/${'b'.repeat(64)}.bin`;
  // The two container names differ in a digit and in the case of their letters; the rest of the
  // path is equal. True means that the copy has moved, false that it lies where it was recorded.
  const [before, now] = ['0B1C2D3E-0000-0000-0000-000000000001', '0b1c2d3e-0000-0000-0000-000000000002'].map(place);
  expect(resolveDraftByteLocation(before ?? '', now ?? '', true)).toBe(true);
  expect(resolveDraftByteLocation(now ?? '', now ?? '', false)).toBe(false);
  // A move is refused where it is not allowed, and otherwise when more than the container differs:
  // another root, an encoded '..' or a query at the end.
  for (const [recorded, mayMove] of [
    [before, false],
    [before?.replace('/var/', '/tmp/'), true],
    [before?.replace('/var/', '/var/%2e%2e/'), true],
    [before?.replace('.bin', '.bin?x'), true],
  ] as const)
    expect(() => resolveDraftByteLocation(recorded ?? '', now ?? '', mayMove)).toThrow('draft_lease_path_invalid');
});
