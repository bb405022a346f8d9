import { beforeEach, expect, it } from 'vitest';
import { tellUser } from '../../../lib/coded-error';
import { present } from '../../../lib/json';
import { createManualClock } from '../../../lib/manual-clock';
import { createMemoryRuntime } from '../../../tests/memory-runtime';
import { owner as ownerKey, picture, scope } from '../../../tests/sample-draft';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { DraftHandoff } from '../../features/control-plane/prompts/model/draft-handoff';
import { createMemoryPages } from '../../platform/other-pages/memory';
import type { OtherPages } from '../../platform/other-pages/port';
import { createStorageProcess } from '../../platform/storage-faults';
import type { StageAttachment } from './bring-files';
import { createAttaching } from './composer-attachments';
import { createComposerEditor, type EditorProps } from './composer-editor';
import { createSender, type OnSend } from './send-draft';

const context = { ownerKey, key: 'home:/w' };

let texts: Map<string, string>;
beforeEach(() => {
  texts = new Map();
});

/** A composer on a phone that may have been used before, or in one of several pages of a browser. */
function open(more: Partial<EditorProps> = {}, stage: StageAttachment = (attachment) => Promise.resolve(attachment), pages?: OtherPages) {
  let failing = false;
  const process = createStorageProcess(() => (failing ? 'fail' : undefined));
  const clock = createManualClock();
  const { drafts, storage } = createMemoryRuntime(undefined, {}, { texts, process, clock, ...present({ pages }) }).deps;
  const editor = createComposerEditor(drafts);
  const told: string[] = [];
  const props: EditorProps = { context, focused: true, report: (text) => told.push(text), ...more };
  editor.place(props);
  const state = editor.store.getState;
  return {
    editor,
    drafts,
    storage,
    props,
    told,
    state,
    attaching: createAttaching(editor, drafts),
    send: createSender(editor, drafts, { admit: () => Promise.resolve(null), stage }),
    /** Until everything is saved. */
    settle: () => clock.advance(500),
    fail(next: boolean) {
      failing = next;
    },
    place(next: Partial<EditorProps>) {
      editor.place({ ...props, ...next });
    },
    stored: async () => (await drafts.loadComposerDraft(ownerKey, context.key))?.text,
  };
}

it('shows nothing until its draft is there, and saves every edit of it', async () => {
  const first = open();
  expect(first.state()).toMatchObject({ text: '', loading: true });
  await first.settle();
  first.editor.write('hello', 2);
  await first.settle();
  const next = open();
  await next.settle();
  expect(next.state()).toMatchObject({ text: 'hello', selection: { start: 2, end: 2 }, loading: false });
  next.place({ context: { ownerKey, key: 'home:/x' } });
  expect(next.state().text).toBe('');
  next.place({ focused: false });
  next.editor.write('not in front', 0);
  expect(next.state().text).toBe('');
});

it('does not write over a draft that it could not read, until the user writes', async () => {
  const first = open();
  await first.settle();
  first.editor.write('precious', 8);
  await first.settle();
  const second = open({ focused: false });
  second.fail(true);
  second.place({ focused: true });
  await second.settle();
  expect(second.told).toEqual(['草稿无法读取：请重试']);
  second.fail(false);
  second.editor.select({ start: 0, end: 0 });
  second.place({ focused: true, draftSelection: { model: null } });
  await second.settle();
  expect(await second.stored()).toBe('precious');
  second.editor.write('new', 3);
  await second.settle();
  expect(await second.stored()).toBe('new');
});

it('keeps what others add to the draft, also while it is still being read', async () => {
  const first = open();
  await first.settle();
  first.editor.write('see', 3);
  await first.settle();
  const { drafts, settle, state, stored } = open();
  await drafts.changeComposerDraft(ownerKey, context.key, { kind: 'note', note: 'one' });
  await settle();
  await drafts.changeComposerDraft(ownerKey, context.key, { kind: 'note', note: 'two' });
  await settle();
  expect([state().text, await stored()]).toEqual(['see\none\ntwo', 'see\none\ntwo']);

  const injectText = { text: ', ask', nonce: 1 };
  const later = open({ injectText });
  await later.settle();
  later.place({ injectText });
  expect(later.state().text).toBe('see, ask\none\ntwo');
});

it('hands the draft over as it stands there, and empties itself when the prompt is safe', async () => {
  const { editor, send, state, settle, stored, told } = open();
  await settle();
  editor.write(' go ', 4);
  const sent: (DraftHandoff | undefined)[] = [];
  let safe = () => undefined as void;
  void send((text, _attachments, handoff) => {
    sent.push(handoff);
    expect(text).toBe('go');
    return new Promise<void>((resolve) => {
      safe = resolve;
    });
  });
  editor.write('too late', 0);
  await settle();
  expect(state()).toMatchObject({ text: ' go ', sending: 'waiting' });
  expect(sent).toMatchObject([{ ...context, revision: 1, text: ' go ' }]);
  safe();
  await settle();
  expect(state()).toMatchObject({ text: '', sending: 'no' });
  // The prompt takes the stored draft along, not the composer.
  expect([await stored(), told]).toEqual([' go ', []]);
});

it('is empty for whoever comes back while the prompt is being saved', async () => {
  const { editor, place, send, settle, state, storage, drafts } = open();
  await settle();
  editor.write('go', 2);
  let given: DraftHandoff | undefined;
  void send((_text, _attachments, handoff) => {
    given = handoff;
    place({ focused: false });
    return new Promise(() => undefined);
  });
  await settle();
  place({ focused: true });
  await settle();
  expect(state().text).toBe('go');
  await storage.saveOutboxEntry({ sessionId: 's', clientRequestId: 'r', text: 'go', ts: 1, attachments: [], scope, payloadVersion: 1 });
  expect(given && (await drafts.consumeDraftHandoff(given, 'r'))).toBe(true);
  expect(state().text).toBe('');
});

it.each<[string, OnSend, readonly string[], string]>([
  ['is refused', () => Promise.reject(tellUser('工作区已变化，草稿已保留')), ['工作区已变化，草稿已保留'], 'go'],
  ['fails without a word', () => Promise.reject(new Error('')), ['发送准备失败，草稿已保留'], 'go'],
  ['is given up', () => Promise.reject(Object.assign(new Error('x'), { name: 'AbortError' })), [], 'go'],
  ['is taken at once', () => undefined, [], ''],
])('keeps the text unless it was sent: the send %s', async (_, onSend, expected, left) => {
  const { editor, send, state, settle, told } = open();
  await settle();
  editor.write('go', 2);
  await send(onSend);
  expect([told, state().text, state().sending]).toEqual([expected, left, 'no']);
});

it('sends nothing that was changed meanwhile, except by the send itself', async () => {
  const onItsWay = { ...picture('a'), stagingId: 'inline:a' };
  const staged = { ...onItsWay, selectionId: 'pick' };
  let change = () => Promise.resolve() as Promise<unknown>;
  const stage: StageAttachment = async () => {
    await change();
    return staged;
  };
  const { editor, drafts, attaching, send, state, settle } = open({}, stage);
  await settle();
  await attaching.attach({ ...staged, stagingId: 'inline:old' }, context);
  editor.write('go', 2);
  let sends = 0;
  const onSend = () => {
    sends++;
  };
  change = () => drafts.changeComposerDraft(ownerKey, context.key, { kind: 'note', note: 'wait' });
  await send(onSend);
  expect([sends, state().text]).toEqual([0, 'go\nwait']);

  // Whoever had begun to bring it there saves the same outcome a moment later.
  change = () => {
    void Promise.resolve().then(() => drafts.changeComposerDraft(ownerKey, context.key, { kind: 'staged', attachment: staged }));
    return Promise.resolve();
  };
  await send(onSend);
  expect([sends, state().text]).toEqual([1, '']);
});

it.each<[string, change: (other: ReturnType<typeof open>) => unknown, left: readonly [text: string, files: number]]>([
  ['is written on', ({ editor }) => editor.write('go on', 5), ['go on', 1]],
  ['loses its photo', ({ attaching }) => attaching.remove(picture('a')), ['go', 0]],
  ['is sent', ({ drafts, send }) => send((_text, _files, handoff) => handoff && drafts.dropComposerDraft(handoff)), ['', 0]],
])('sends nothing that %s in another page of the browser while its photo is on its way', async (_, change, left) => {
  const newPage = createMemoryPages();
  const other = open({}, undefined, newPage());
  const stage: StageAttachment = async (attachment) => {
    await other.settle();
    void change(other);
    await other.settle();
    return attachment;
  };
  const { editor, attaching, send, settle, state } = open({}, stage, newPage());
  await settle();
  await attaching.attach(picture('a'), context);
  editor.write('go', 2);
  await settle();
  let sends = 0;
  await send(() => {
    sends++;
  });
  await settle();
  expect(sends).toBe(0);
  for (const { text, attachments } of [state(), other.state()]) expect([text, attachments.length]).toEqual(left);
});

it('sends nothing again that goes out from a former visit while its photo is on its way', async () => {
  const box = open({}, async (attachment) => {
    const written = await box.drafts.loadComposerDraft(ownerKey, context.key);
    if (written !== null) await box.drafts.dropComposerDraft(written);
    return attachment;
  });
  await box.settle();
  await box.attaching.attach(picture('a'), context);
  box.editor.write('go', 2);
  await box.settle();
  let sends = 0;
  await box.send(() => {
    sends++;
  });
  await box.settle();
  expect([sends, box.state().text, (await box.stored()) ?? '']).toEqual([0, '', '']);
});

it('takes four pictures, and the fourth also when the draft has brought it before', async () => {
  const { attaching, state, settle, told, drafts, fail } = open();
  await settle();
  for (const id of ['a', 'b', 'c']) await attaching.attach(picture(id), context);
  await drafts.changeComposerDraft(ownerKey, context.key, { kind: 'attachment', attachment: picture('d') });
  await attaching.attach(picture('d'), context);
  expect(told).toEqual([]);
  await attaching.attach(picture('e'), context);
  expect(told).toEqual([deviceCopy().attachments.imageLimit(4)]);
  await attaching.remove(picture('a'));
  fail(true);
  await attaching.attach(picture('e'), context);
  expect(state().attachments.map(({ name }) => name)).toEqual(['b.png', 'c.png', 'd.png']);
});
