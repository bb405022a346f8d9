import { expect, it } from 'vitest';
import { messageOf } from '../../../../../lib/coded-error';
import { createManualClock } from '../../../../../lib/manual-clock';
import { owner, picture } from '../../../../../tests/sample-draft';
import { createMemoryContentCache } from '../../../../platform/content-cache/memory';
import { createMemoryPages } from '../../../../platform/other-pages/memory';
import { createStorageProcess } from '../../../../platform/storage-faults';
import type { StorageFault } from '../../../../platform/storage-faults';
import type { ComposerAttachment } from '../model/prompt-attachment';
import { createComposerDraftStore } from './composer-draft-store';
import { createDraftAutosave } from './draft-autosave';
import { contentOf } from './model/composer-draft';
import type { DraftContent } from './model/composer-draft';
import type { DraftChange, DraftNews } from './model/draft-change';
import { composerDraftKey, draftPlace } from './model/draft-key';

const home = composerDraftKey(undefined, '/w', owner) ?? '';
const session = composerDraftKey('s1', '/w', owner) ?? '';
const say = (text: string, attachments: readonly ComposerAttachment[] = []): DraftContent => ({
  text,
  attachments,
  selection: { start: text.length, end: text.length },
});
const shared = (leaseId: string, stagingId = ''): ComposerAttachment => ({
  stagingId,
  name: 'plan.pdf',
  mime: 'application/pdf',
  size: 5,
  kind: 'file',
  shareImportId: 'share-1',
  localRef: { schema: 1, ownerKey: owner, leaseId, uri: 'file:///x', size: 5, sha256: 'a'.repeat(64) },
});

function open(fault?: (key: string) => StorageFault | undefined) {
  const texts = new Map<string, string>();
  const process = createStorageProcess(({ kind, key }) => (kind === 'change' ? fault?.(key) : undefined));
  let time = 0;
  return { texts, process, drafts: createComposerDraftStore(createMemoryContentCache(texts, process), () => ++time) };
}

it('names a draft after its session, or after the workspace of the home screen', () => {
  expect(home).toBe('home:/w');
  expect(session).toBe('["test","ann","work","pc","pc","s1"]');
  expect(composerDraftKey('s1', '/w')).toBe('session:s1');
  expect(composerDraftKey('__pending__', '/w', owner)).toBeNull();
});

it('keeps what was written, and writes nothing when nothing has changed', async () => {
  const { drafts, texts, process } = open();
  const first = await drafts.save(owner, home, say('hi', [picture('a')]));
  expect(Object.keys(first)).toEqual(['schema', 'ownerKey', 'key', 'revision', 'savedAt', 'text', 'attachments', 'selection']);
  expect(await drafts.save(owner, home, say('hi', [picture('a')]))).toEqual(first);
  expect(process.changes).toBe(1);
  expect((await drafts.save(owner, home, { ...say('hi'), selection: { start: 0, end: 1 } })).revision).toBe(2);
  expect(await createComposerDraftStore(createMemoryContentCache(texts), () => 0).load(owner, home)).toMatchObject({ text: 'hi' });
  await expect(drafts.save(owner, home, { ...say('hi'), selection: { start: 0, end: 3 } })).rejects.toThrow('draft_payload_invalid');
  await expect(drafts.load('', home)).rejects.toThrow('draft_identity_invalid');
});

it.each([
  ['a torn text', '{"schema":1'],
  [
    'a cursor behind the end',
    JSON.stringify({ schema: 1, ownerKey: owner, key: home, revision: 1, savedAt: 1, ...say('12345'), selection: { start: 0, end: 6 } }),
  ],
  ["another owner's draft", JSON.stringify({ schema: 1, ownerKey: 'x', key: home, revision: 1, savedAt: 1, ...say('') })],
])('refuses %s and never writes over it', async (_, text) => {
  const { drafts, texts } = open();
  texts.set(draftPlace(owner, home), text);
  await expect(drafts.load(owner, home)).rejects.toMatchObject({ name: 'DraftIntegrityError', code: 'draft_integrity' });
  await expect(drafts.save(owner, home, say('new'))).rejects.toThrow('draft_integrity');
  expect(texts.get(draftPlace(owner, home))).toBe(text);
});

it('leaves large pictures where they are while only words change', async () => {
  const large = { ...picture('a'), inlineDataUrl: `data:image/png;base64,${'A'.repeat(60_000)}` };
  const changes: string[] = [];
  const { drafts, texts } = open((place) => {
    changes.push(place.replaceAll(draftPlace(owner, home), 'draft'));
    return undefined;
  });
  await drafts.save(owner, home, say('a', [large]));
  await drafts.save(owner, home, say('ab', [large]));
  await drafts.save(owner, home, { ...say('abc', [large]), draftSelection: { model: null } });
  expect(changes.splice(0)).toEqual(['draft draft.words', 'draft.words', 'draft.words']);

  // Another page of the app, and the next start, find the words beside the pictures.
  const next = createComposerDraftStore(createMemoryContentCache(texts), () => 0);
  expect(await next.load(owner, home)).toMatchObject({ text: 'abc', revision: 3, attachments: [large], draftSelection: { model: null } });
  await next.save(owner, home, say('abcd', [large, picture('b')]));
  expect(await drafts.load(owner, home)).toMatchObject({ text: 'abcd', revision: 4 });
  expect(await drafts.consume(await drafts.prepareHandoff(owner, home, say('go', [large])))).toBe(true);
  expect(texts.size).toBe(0);
  await drafts.save(owner, home, say('new', [large]));
  expect(await next.load(owner, home)).toMatchObject({ text: 'new', revision: 1 });
});

it('shows the picture of the next draft, not the one that another page of the browser has sent', async () => {
  const [texts, newPage] = [new Map<string, string>(), createMemoryPages()];
  const openPage = () => createComposerDraftStore(createMemoryContentCache(texts), () => 0, newPage());
  const [here, other] = [openPage(), openPage()];
  const large = (name: string) => ({ ...picture(name), inlineDataUrl: `data:image/png;base64,${'A'.repeat(60_000)}` });
  await other.save(owner, home, say('', [large('a')]));
  const sent = await other.prepareHandoff(owner, home, say('', [large('a')]));
  expect(await here.load(owner, home)).toMatchObject({ attachments: [large('a')] });
  expect(await other.consume(sent)).toBe(true);
  await other.save(owner, home, say('', [large('b')]));
  expect(await here.load(owner, home)).toMatchObject({ attachments: [large('b')] });
});

it('moves the draft of a session to its new name once, never after it was sent, and leaves nothing', async () => {
  const { drafts, texts } = open();
  await drafts.save(owner, 'session:s1', say('old'));
  const moved = await drafts.load(owner, session);
  expect(moved).toMatchObject({ text: 'old', revision: 1, key: session });
  const handoff = await drafts.prepareHandoff(owner, session, say('old'));
  expect(await drafts.consume(handoff)).toBe(true);
  expect(await drafts.load(owner, session)).toBeNull();
  expect(await drafts.consume(handoff)).toBe(true);

  // As an older version has left it.
  await drafts.save(owner, 'session:s1', say('sent long ago'));
  texts.set(`${draftPlace(owner, session)}.migrated`, '1');
  expect(await drafts.load(owner, session)).toBeNull();
  expect(texts.size).toBe(0);
});

it('deletes what was handed over only while the user has not written on', async () => {
  const { drafts } = open();
  await drafts.save(owner, home, say('go'));
  const handoff = await drafts.prepareHandoff(owner, home, { ...say('go'), draftSelection: { model: null } });
  expect(handoff).toEqual({ ownerKey: owner, key: home, revision: 2, text: 'go', attachments: [], draftSelection: { model: null } });
  await drafts.save(owner, home, say('go on'));
  expect(await drafts.consume(handoff)).toBe(false);
  expect(await drafts.load(owner, home)).toMatchObject({ text: 'go on', revision: 3 });
  const part = await drafts.prepareHandoff(owner, home, say('see', [picture('a')]), [picture('b')]);
  expect(await drafts.consume(part)).toBe(true);
  expect(await drafts.load(owner, home)).toMatchObject({ text: '', attachments: [picture('b')] });

  // Whoever had begun to bring its file to the computer may end after the send.
  const whole = await drafts.prepareHandoff(owner, home, say('see', [shared('lease-01', 'one')]));
  await drafts.applyChange(owner, home, { kind: 'staged', attachment: shared('lease-01', 'other') });
  expect(await drafts.consume(whole)).toBe(true);
  expect(await drafts.load(owner, home)).toBeNull();

  // A page that was opened before still shows it, and sends it once more.
  await expect(drafts.prepareHandoff(owner, home, say('see'))).rejects.toThrow('已在另一个页面发出');
});

it.each<[string, DraftContent, DraftChange, Partial<DraftContent> | string]>([
  ['a note on an empty draft', say(' \n'), { kind: 'note', note: 'film' }, { text: 'film', selection: { start: 4, end: 4 } }],
  ['a note below a text', say('see'), { kind: 'note', note: 'film' }, { text: 'see\nfilm' }],
  [
    'the same file, staged',
    say('', [shared('lease-01')]),
    { kind: 'attachment', attachment: shared('lease-01', 's') },
    { attachments: [shared('lease-01', 's')] },
  ],
  ['the same file, not staged any more', say('', [shared('lease-01', 's')]), { kind: 'attachment', attachment: shared('lease-01') }, {}],
  ['a second copy of a shared file', say('', [shared('lease-01')]), { kind: 'attachment', attachment: shared('lease-02') }, {}],
  ['another computer’s file', say(''), { kind: 'attachment', attachment: { ...shared('lease-01'), size: 6 } }, 'draft_payload_invalid'],
])('takes %s as it should', async (_, before, change, expected) => {
  const { drafts } = open();
  await drafts.save(owner, home, before);
  const heard: DraftNews[] = [];
  const leave = drafts.subscribe(owner, home, (news) => {
    heard.push(news);
    throw new Error('listeners cannot break a change');
  });
  const outcome = await drafts.applyChange(owner, home, change).then(contentOf, messageOf);
  expect(outcome).toEqual(typeof expected === 'string' ? expected : { ...before, ...expected });
  leave();
  await drafts.applyChange(owner, home, { kind: 'note', note: 'unheard' });
  expect(heard).toEqual(typeof expected === 'string' || Object.keys(expected).length === 0 ? [] : [change]);
});

it('saves while the user types: the first key at once, then the newest text in a while, and again after a failure', async () => {
  let failing = true;
  const clock = createManualClock();
  const { drafts, texts } = open(() => (failing ? 'fail' : undefined));
  const saved: string[] = [];
  const { update, flush } = createDraftAutosave(clock, (...draft) => {
    saved.push(draft[2].text);
    return drafts.save(...draft);
  });
  const stored = () => texts.get(draftPlace(owner, home));
  await expect(update(owner, home, say('a'))).rejects.toThrow('storage_failed');
  failing = false;
  for (const text of ['ab', 'abc']) void update(owner, home, say(text));
  await clock.advance(199);
  expect(saved).toEqual(['a']);
  await clock.advance(1);
  expect([saved, stored()]).toEqual([['a', 'abc'], expect.stringContaining('abc')]);
  void update(owner, home, say('abcd'));
  await flush();
  expect([saved.at(-1), stored()]).toEqual(['abcd', expect.stringContaining('"revision":2')]);
});
