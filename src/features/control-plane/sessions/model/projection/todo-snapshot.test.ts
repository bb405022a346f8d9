import { expect, it } from 'vitest';
import { todoSnapshotDelta, todoSnapshotOf } from './todo-snapshot';

const list = (...items: readonly string[]) => ({
  items: items.map((line) => {
    const [content = '', status = 'pending'] = line.split(':');
    return { content, status };
  }),
});

it.each([
  [null, list('a', 'b', 'c'), '建立待办清单（0/3）'],
  [list('a', 'b'), list('a:done', 'b:in_progress', 'c'), '完成「a」；开始「b」；新增 1 项（1/3）'],
  [list('a', 'b', 'c'), list('a:done', 'b:done', 'c:completed'), '完成「c」 等 3 项（3/3）'],
  [list('a', 'a'), list('a', 'a:done'), '完成「a」（1/2）'],
  [list('a', 'b', 'x'), list('a:abandoned', 'b:blocked'), '放弃「a」；阻塞「b」；移除 1 项（0/2）'],
  [list('a', 'b'), list('b', 'a'), '更新待办清单（0/2）'],
])('sums up a change', (before, after, delta) => {
  expect(todoSnapshotDelta(before, after)).toBe(delta);
});

it.each<[object, object | null]>([
  [{ todoSnapshot: { items: [{ title: 'a' }] }, args: { op: 'done' } }, { items: [{ content: 'a', status: 'pending' }] }],
  [
    { result: { details: { phases: [{ name: 'one', tasks: [{ content: 'a', status: 'done', phase: 'own' }] }] } } },
    { items: [{ content: 'a', status: 'done', phase: 'one' }] },
  ],
  [{ args: { items: [{ content: 'a', phase: 'own' }] } }, { items: [{ content: 'a', status: 'pending', phase: 'own' }] }],
  [{ args: { todos: [{ content: 'a' }, { content: '', title: 'b' }] } }, null],
  [{ args: { op: 'done', todos: [{ content: 'a' }] } }, null],
  [{ status: 'error', args: { todos: [] } }, null],
])('reads the list of a call from wherever it is', (call, snapshot) => {
  expect(todoSnapshotOf({ toolCallId: 't', status: 'success', ...call })).toEqual(snapshot);
});
