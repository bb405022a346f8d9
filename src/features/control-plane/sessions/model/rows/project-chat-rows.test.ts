import { expect, it } from 'vitest';
import { historyMarkers } from '../projection/history-markers';
import type { Marker } from '../projection/marker';
import { readSessionPage } from '../projection/session-page';
import { createProjectorState, type SessionProjection } from '../projection/session-projection';
import type { Message, MessagePart, ToolRecord } from '../projection/session-records';
import type { ChatRow } from './chat-row';
import { projectChatRows } from './project-chat-rows';
import { EMPTY_ROW_CACHE } from './row-cache';

const text = (said: string, id = 'p'): MessagePart => ({ id, kind: 'text', text: said });
const call = (toolCallId: string): MessagePart => ({ id: `p_${toolCallId}`, kind: 'tool', toolCallId });
const sha256 = 'a'.repeat(64);
const image = { mime: 'image/png', path: '/a.png', name: 'a.png', size: 1, sha256, assetId: sha256, url: '/a', viewEvidence: 'inspect' };

let made = 0;
const message = (role: string, parts: readonly MessagePart[], fields: Partial<Message> = {}): Message => ({
  id: `m${++made}`,
  sessionId: 's',
  role,
  createdAt: made,
  parts,
  ...fields,
});

function session(
  messages: readonly Message[],
  tools: readonly ToolRecord[] = [],
  fields: Partial<SessionProjection> = {},
): SessionProjection {
  return {
    ...createProjectorState(),
    messages: new Map(messages.map((entry) => [entry.id, entry])),
    timeline: messages.map(({ id, createdAt }) => ({ type: 'message', id, ts: createdAt })),
    tools: new Map(tools.map((entry) => [entry.toolCallId, { status: 'success', ...entry }])),
    ...fields,
  };
}

const rowsOf = (projection: SessionProjection) => projectChatRows(projection, EMPTY_ROW_CACHE).rows;

/** What tells rows of one kind apart. */
function gist(row: ChatRow): string {
  if (row.kind === 'user') return `user: ${row.parts.map((part) => (part.type === 'text' ? part.text : part.type)).join('+')}`;
  if (row.kind === 'tool-group') return `tool-group: ${row.items.map(({ title }) => title).join('+')}`;
  if (row.kind === 'image-group') return `image-group: ${row.tools.length}`;
  if (row.kind === 'todo') return `todo: ${row.delta}`;
  return `${row.kind}: ${'text' in row ? row.text : row.id}`;
}
const gists = (projection: SessionProjection) => rowsOf(projection).map(gist);

it('gathers activities until something else stands between them', () => {
  const tools = ['a', 'b', 'c', 'v', 'w'].map((toolCallId) => ({ toolCallId, tool: 'read', title: toolCallId }));
  const [first, second, third] = tools as [ToolRecord, ToolRecord, ToolRecord];
  const viewed = tools.slice(3).map((entry) => ({ ...entry, images: [image] }));
  const answer = message('assistant', [call('a'), call('b'), { id: 't', kind: 'thinking', text: 'why' }, text('so')]);
  const shown = [message('assistant', [call('v')]), message('assistant', [call('w'), call('c'), call('v')])];
  const rows = rowsOf(session([answer, ...shown], [first, second, third, ...viewed]));
  expect(rows.map(gist)).toEqual(['tool-group: a+b+思考：why', 'assistant: so', 'image-group: 2', 'tool-group: c', 'image-group: 1']);
  expect(rows[0]).toMatchObject({ id: 'grp_c_a', status: 'done', count: 3, recent: [{ title: 'b' }, { title: '思考：why' }] });
});

it('gives every row an id of its own, whatever the computer has named alike', () => {
  const answer = message('assistant', [text('one'), text('two'), call('c'), text('three', 'q')]);
  const again = message('assistant', [call('c')]);
  const before = session([answer, again]);
  const first = projectChatRows(before, EMPTY_ROW_CACHE);
  const ids = [`t_${answer.id}_p`, `t_${answer.id}_p~2`, 'grp_c_c', `t_${answer.id}_q`, 'grp_c_c~2'];
  expect(first.rows.map(({ id }) => id)).toEqual(ids);
  // Also while one of them grows.
  const grown = { ...answer, parts: answer.parts.with(1, text('two and more')) };
  const next = projectChatRows({ ...before, messages: new Map(before.messages).set(answer.id, grown) }, first.cache);
  expect(next.rows.map(gist)).toEqual([
    'assistant: one',
    'assistant: two and more',
    'tool-group: 工具调用',
    'assistant: three',
    'tool-group: 工具调用',
  ]);
  expect(next.rows.map(({ id }, at) => [id, next.rows[at] === first.rows[at]])).toEqual(ids.map((id, at) => [id, at !== 1]));
});

it.each<[string, Message, readonly string[]]>([
  ['a lone full stop beside a call', message('assistant', [text('.'), call('x')]), ['tool-group: 工具调用']],
  ['a lone full stop as the answer', message('assistant', [text('.')]), ['assistant: .']],
  [
    'a message with a display text',
    message(
      'user',
      [text('raw'), { id: 'i', kind: 'image', image: { url: '/i' } }, { id: 'f', kind: 'attachment', attachment: { url: '/f' } }],
      {
        displayText: ' shown ',
      },
    ),
    ['user: shown+image+file'],
  ],
  [
    'an attachment without an address',
    message('assistant', [{ id: 'a', kind: 'attachment', attachment: { mime: 'image/png' } }]),
    ['fallback: [附件]'],
  ],
  ['a part of an unknown kind', message('assistant', [{ id: 'n', kind: 'new' }]), ['fallback: 未支持的内容块 new']],
  ['a text for the model', message('system', [text('hidden')], { developer: true }), []],
  ['a text of the system', message('system', [text('said')]), ['notice: said']],
])('draws %s', (_name, entry, rows) => {
  expect(gists(session([entry]))).toEqual(rows);
});

it('shows a todo call when it changed the list, and the last one in any case', () => {
  const list = (...contents: readonly string[]) => ({ todos: contents.map((content) => ({ content })) });
  const calls = [list('one'), list('one'), list('one', 'two'), { op: 'done' }].map((args, at) => ({
    toolCallId: `t${at}`,
    tool: 'todo',
    args,
  }));
  const answer = message(
    'assistant',
    calls.map(({ toolCallId }) => call(toolCallId)),
  );
  const todos = [{ content: 'now', status: 'pending' }];
  const rows = rowsOf(session([answer], calls, { todos }));
  expect(rows.map(gist)).toEqual(['todo: 建立待办清单（0/1）', 'todo: 新增 1 项（0/2）', 'todo: 当前待办清单']);
  expect(rows.at(-1)).toMatchObject({ id: 'td_t3', items: todos });
});

it('lists what waits behind the conversation, each prompt once', () => {
  const queued = message('user', [text('next')], { queued: true });
  const bubble = (localId: string, fields: object) => ({ localId, text: localId, ts: 1, ...fields });
  const photo = { parts: [{ type: 'sent', name: 'a.jpg', isPicture: true }] };
  const optimistic = [
    bubble('fresh', photo),
    bubble('bound', { boundMessageId: 'x' }),
    bubble('lost', { failed: true, ...photo }),
    bubble('there', { boundMessageId: queued.id }),
  ];
  const waiting = session([queued], [], {
    optimistic,
    busy: true,
    queue: { steering: 4, followUp: 0 },
    queueItemIds: new Set([queued.id, 'q']),
  });
  const ids = (projection: SessionProjection) => rowsOf(projection).map(({ id }) => id);
  expect(ids(waiting)).toEqual([`h_${queued.id}`, 'opt_lost', 'h_queue_q', 'h_queue_fill_2', 'h_queue_fill_3']);
  expect(ids({ ...waiting, expectsView: true, queue: { steering: 0, followUp: 1 } })).toEqual([
    `h_${queued.id}`,
    'h_sending_fresh',
    'h_sending_bound',
    'opt_lost',
    'h_queue_q',
  ]);
  const withPhoto = rowsOf({ ...waiting, expectsView: true }).filter((row) => 'parts' in row && row.parts === photo.parts);
  expect(withPhoto.map(({ id }) => id)).toEqual(['h_sending_fresh', 'opt_lost']);
});

it('keeps a first prompt above its error while its message is not read yet', () => {
  const error = { id: 'err_1', ts: 1, kind: 'error', cls: 'generic', text: 'no' } as const;
  const failed = {
    markers: new Map<string, Marker>([[error.id, error]]),
    optimistic: [{ localId: 'first', text: 'hi', ts: 2 }],
    expectsView: true,
  };
  const timeline = [{ type: 'marker', id: error.id, ts: 1 }] as const;
  expect(rowsOf(session([], [], { ...failed, timeline })).map(({ kind }) => kind)).toEqual(['held', 'error']);
});

it('shows a left branch and a compaction once, with what they left behind', () => {
  const summary = { id: 'b', kind: 'fallback', label: 'branch_summary', data: { summary: 'left' } };
  const entry = message('system', [summary]);
  const compaction = message('system', [
    { id: 'c', kind: 'fallback', label: 'role:compactionSummary', data: { summary: ' short ', tokensBefore: 9 } },
  ]);
  const page = readSessionPage({
    branchSummaries: [{ id: '1', ts: entry.createdAt, summary: 'left' }],
    fallbacks: [{ id: '2', ts: entry.createdAt, label: 'branch_summary', data: { summary: 'left' } }],
    compactions: [
      { id: 'old', ts: compaction.createdAt },
      { id: 'latest', ts: compaction.createdAt + 5 },
    ],
  });
  const markers = historyMarkers(page, []);
  expect([...markers.keys()]).toEqual(['cp_old', 'cp_latest', 'bs_1']);
  const rows = rowsOf(session([entry, compaction], [], { markers }));
  expect(rows).toMatchObject([{ kind: 'compaction-summary', summary: 'short', tokensBefore: 9, compactionId: 'old' }]);
  expect(gists(session([entry]))).toEqual(['notice: left']);
});

it('keeps the objects of rows that did not change', () => {
  const projection = session(
    [message('user', [text('hi')]), message('assistant', [text('yes'), call('a')])],
    [{ toolCallId: 'a', title: 'one' }],
  );
  const first = projectChatRows(projection, EMPTY_ROW_CACHE);
  const copied = JSON.parse(JSON.stringify([...projection.messages.values()])) as readonly Message[];
  const again = projectChatRows({ ...session(copied), tools: projection.tools }, first.cache);
  expect(again.rows).toBe(first.rows);
  const changed = projectChatRows({ ...projection, tools: new Map([['a', { toolCallId: 'a', title: 'two' }]]) }, again.cache);
  expect(changed.rows.map((row, index) => row === first.rows[index])).toEqual([true, true, false]);

  const bubble = { localId: 'l', text: 'more', ts: 9, failed: true };
  const failed = projectChatRows({ ...projection, optimistic: [{ ...bubble, why: 'one' }] }, first.cache);
  expect(projectChatRows({ ...projection, optimistic: [{ ...bubble, why: 'two' }] }, failed.cache).rows.at(-1)).toMatchObject({
    why: 'two',
  });
});

it('names an answer that goes on under a new id as before, and its error after it', () => {
  const begun = message('assistant', [text('half')]);
  const ended = message('assistant', [text('half')], { previousMessageId: begun.id, error: { message: 'no' } });
  const markers = historyMarkers(readSessionPage({}), [ended]);
  const timeline = [...session([ended]).timeline, ...[...markers.keys()].map((id) => ({ type: 'marker', id, ts: 0 }) as const)];
  const [answer, error] = rowsOf(session([ended], [], { markers, timeline }));
  expect([answer?.id, error]).toMatchObject([rowsOf(session([begun]))[0]?.id, { kind: 'error', messageId: begun.id }]);
});
