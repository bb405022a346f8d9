import { describe, expect, it } from 'vitest';
import {
  type CanonicalView,
  doubtedView,
  emptyView,
  mergeViewPages,
  orderedView,
  promptTrace,
  reduceView,
  type ViewInput,
} from './canonical-view';

const item = (id: string, contentVersion = 1, text = id, previousMessageId?: string) => ({
  ordinal: Number(id.slice(1)),
  contentVersion,
  streaming: false,
  message: {
    id,
    sessionId: 's',
    role: 'assistant',
    createdAt: 1,
    parts: [{ id: 'p', kind: 'text', text }],
    ...(previousMessageId === undefined ? {} : { previousMessageId }),
  },
});

const input = (kind: ViewInput['kind'], revision: number, fields: object = {}): ViewInput => ({
  version: 1,
  boot: 'b',
  epoch: 'e',
  items: [],
  receipts: {},
  queue: [],
  busy: true,
  ...fields,
  kind,
  revision,
});
const delta = (offset: number, text: string, contentVersion = 2, revision = 5) =>
  input('delta', revision, { messageId: 'm1', partId: 'p', partType: 'text', offset, delta: text, contentVersion });

const play = (view: CanonicalView, ...inputs: readonly ViewInput[]) => inputs.reduce(reduceView, view);
const textsOf = (view: CanonicalView) => orderedView(view).map(({ message }) => message.parts[0]?.text);

const ready = play(emptyView(), input('snapshot', 5, { items: [item('m1', 1, 'hello')] }));

it.each([
  ['appends at the end', delta(5, ' you'), 'hello you'],
  ['cuts what is there already', delta(3, 'lo you'), 'hello you'],
  ['takes a piece that is there already', delta(1, 'el'), 'hello'],
  ['refuses a piece that says something else', delta(3, 'p you'), null],
  ['refuses a piece after a gap', delta(6, ' you'), null],
  ['refuses a piece of a later revision', delta(5, ' you', 2, 6), null],
])('a delta %s', (_name, piece, text) => {
  const view = reduceView(ready, piece);
  expect([view.needsSync, textsOf(view), view.revision]).toEqual([text === null, [text ?? 'hello'], 5]);
});

it('answers the very same view when an input is old', () => {
  const next = play(doubtedView(ready), input('snapshot', 1, { epoch: 'e2' }));
  expect(next.retired).toEqual(['b/e']);
  for (const [view, old] of [
    [ready, delta(5, ' you', 1)],
    [ready, input('change', 5, { prevRevision: 4 })],
    [ready, input('reset', 5)],
    [next, input('snapshot', 9)],
    [next, input('reset', 9)],
  ] as const)
    expect(reduceView(view, old)).toBe(view);
});

it('lets changes wait for the one that is missing, and plays them after the next snapshot', () => {
  const seventh = input('change', 7, { prevRevision: 6, items: [item('m3')] });
  const eighth = input('change', 8, { prevRevision: 7, items: [item('m4')], busy: false });
  const waiting = play(ready, eighth, seventh, seventh);
  expect([waiting.needsSync, waiting.pending.length, textsOf(waiting)]).toEqual([true, 2, ['hello']]);
  const whole = reduceView(waiting, input('snapshot', 6, { items: [item('m1', 1, 'hello'), item('m2')] }));
  expect([whole.needsSync, whole.busy, whole.revision, textsOf(whole)]).toEqual([false, false, 8, ['hello', 'm2', 'm3', 'm4']]);

  const many = Array.from({ length: 257 }, (_, at) => input('change', 10 + at, { prevRevision: 9 + at }));
  expect(play(ready, ...many.slice(0, 256)).pending).toHaveLength(256);
  expect(play(ready, ...many).pending).toHaveLength(0);
  expect(reduceView(ready, input('change', 9, { prevRevision: 8, padding: 'x'.repeat(4_194_304) })).pending).toHaveLength(0);
});

it('keeps the text that streams in while the first snapshot is read', () => {
  const pieces = [delta(5, ' you', 2), delta(9, ', the', 3), delta(14, 're', 4)];
  const whole = play(emptyView(), ...pieces, input('snapshot', 5, { items: [item('m1', 2, 'hello you')] }));
  expect([whole.needsSync, textsOf(whole)]).toEqual([false, ['hello you, there']]);
});

describe('a snapshot of another epoch', () => {
  /** Of another run of the computer's program, unless that is named. */
  const read = (epoch: string, boot = epoch) => input('snapshot', 5, { boot, epoch, items: [item('m1', 1, epoch)] });
  const heard = (epoch: string) => input('change', 3, { boot: epoch, epoch, prevRevision: 2 });

  it.each<[string, CanonicalView, readonly ViewInput[]]>([
    ['what the phone was told of', ready, [input('reset', 0, { boot: 'new', epoch: 'new' }), read('other'), read('new')]],
    ['a restart before the first read', emptyView(), [heard('old'), read('new'), read('new')]],
    ['a late event from before the restart', ready, [read('new'), read('new'), heard('older'), read('new'), read('new')]],
    ['a reply from before the restart', emptyView(), [read('new'), read('old'), read('new')]],
    ['a restart while the phone did not listen', doubtedView(ready), [read('new')]],
    ['a session that was taken back while another was open', ready, [read('new', ready.boot)]],
  ])('ends with %s', (_name, before, inputs) => {
    const last = inputs.at(-1) ?? read('new');
    const waiting = play(before, ...inputs.slice(0, -1));
    const view = reduceView(waiting, last);
    // As long as the phone is not right it asks for more.
    expect([waiting.needsSync, view.needsSync, textsOf(view)]).toEqual([inputs.length > 1, false, ['new']]);
    expect(reduceView(view, input('change', 6, { boot: view.boot, epoch: 'new', prevRevision: 5 })).revision).toBe(6);
  });
});

it('loses nothing new to an older part of the session', () => {
  const older = input('snapshot', 6, { items: [item('m0')], range: { from: 0, to: 1, total: 3 } });
  const sixth = input('change', 6, { prevRevision: 5, items: [item('m2')] });
  expect(textsOf(play(ready, older, sixth))).toEqual(['m0', 'hello', 'm2']);
  const waiting = play(ready, input('change', 7, { prevRevision: 6 }), older);
  expect([waiting.needsSync, waiting.pending.length]).toEqual([true, 1]);
});

it('takes from an older snapshot only what it lacks, and never what was removed or continued', () => {
  const view = play(
    ready,
    input('change', 6, {
      prevRevision: 5,
      items: [item('m2', 1, 'm2', 'm1')],
      removed: ['m3'],
      queue: [{ messageId: 'q', text: '', timestamp: 1, queue: 'steer' }],
    }),
    input('snapshot', 4, { items: [item('m1', 9), item('m3', 9), item('m4'), item('m2', 3, 'newer')], removed: ['m2'], busy: false }),
  );
  expect([textsOf(view), view.queue.length, view.busy, view.revision]).toEqual([['newer', 'm4'], 1, true, 6]);
});

it('tells what the engine shows of a prompt', () => {
  const receipts = {
    a: { state: 'admitted', clientRequestId: 'ra' },
    r: { state: 'removed' },
    l: { state: 'lost' },
    q: { state: 'queued', clientRequestId: 'rq' },
    gone: { state: 'queued' },
    done: { state: 'lost', localCompleted: true },
  };
  const queue = ['q', 'a'].map((messageId) => ({ messageId, text: '', timestamp: 1, queue: 'followUp' }));
  const view = play(emptyView(), input('snapshot', 1, { receipts, queue, items: [item('m1')] }));
  expect(view.queue.map(({ messageId }) => messageId)).toEqual(['q']);
  expect([...Object.keys(receipts), 'm1', 'other'].map((id) => promptTrace(view, id, undefined))).toEqual([
    'settled',
    'settled',
    'lost',
    'waits',
    'unseen',
    'settled',
    'settled',
    'absent',
  ]);
  expect([promptTrace(view, 'unknown', 'rq'), promptTrace(view, undefined, 'other')]).toEqual(['waits', 'absent']);
  expect(promptTrace({ ...view, ready: false }, 'a', 'ra')).toBe('unseen');
});

it('joins the pages of one epoch, and refuses two', () => {
  const older = input('snapshot', 7, { items: [item('m1', 2, 'new'), item('m2')] });
  const newer = input('snapshot', 8, { items: [item('m3'), item('m1', 1, 'old')] });
  const joined = mergeViewPages([newer, older]);
  expect([joined?.revision, joined === undefined ? [] : textsOf(reduceView(emptyView(), joined))]).toEqual([8, ['new', 'm2', 'm3']]);
  expect(mergeViewPages([])).toBeUndefined();
  expect(() => mergeViewPages([older, { ...newer, epoch: 'e2' }])).toThrow('session view epoch changed during pagination');
});
