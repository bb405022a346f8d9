// Each call of the engine's todo tool writes the whole list of the session. Here the list is read out of whatever form the
// call has, and what a call changed becomes one line for the user.
import { fieldsOf, isRecord } from '../../../../../../lib/json';
import type { TodoItem, TodoSnapshot, ToolRecord } from './session-records';

/** One entry that cannot be read makes the whole list unreadable. */
function readItems(list: unknown, phase?: string): readonly TodoItem[] | null {
  if (!Array.isArray(list)) return null;
  const items: TodoItem[] = [];
  for (const entry of list as readonly unknown[]) {
    if (!isRecord(entry)) return null;
    const content = typeof entry['content'] === 'string' ? entry['content'] : entry['title'];
    if (typeof content !== 'string' || content === '') return null;
    const status = typeof entry['status'] === 'string' ? entry['status'] : 'pending';
    const ownPhase = phase !== undefined && phase !== '' ? phase : entry['phase'];
    items.push(typeof ownPhase === 'string' && ownPhase !== '' ? { content, status, phase: ownPhase } : { content, status });
  }
  return items;
}

const snapshotOf = (items: readonly TodoItem[] | null): TodoSnapshot | null => (items === null ? null : { items });

export function normalizeTodoSnapshot(value: unknown): TodoSnapshot | null {
  return isRecord(value) ? snapshotOf(readItems(value['items'])) : null;
}

function todoSnapshotFromResult(result: unknown): TodoSnapshot | null {
  const details = fieldsOf(result)['details'];
  const phases = fieldsOf(details)['phases'];
  if (!Array.isArray(phases)) return null;
  const items: TodoItem[] = [];
  for (const phase of phases as readonly unknown[]) {
    if (!isRecord(phase)) return null;
    const tasks = readItems(phase['tasks'], typeof phase['name'] === 'string' ? phase['name'] : undefined);
    if (tasks === null) return null;
    items.push(...tasks);
  }
  return { items };
}

/** The list that a finished call wrote; null when it cannot be told. */
export function todoSnapshotOf(call: ToolRecord): TodoSnapshot | null {
  if (call.status === 'running' || call.status === 'error') return null;
  const written = normalizeTodoSnapshot(call.todoSnapshot) ?? todoSnapshotFromResult(call.result);
  if (written !== null) return written;
  const args = call.args ?? {};
  // These arguments edit the list instead of holding it.
  if (typeof args['op'] === 'string' || Array.isArray(args['list'])) return null;
  return snapshotOf(readItems(args['todos'] ?? args['items']));
}

/** Equal for equal lists. */
function todoSnapshotKey({ items }: TodoSnapshot): string {
  return JSON.stringify(items.map(({ content, status, phase }) => ({ content, status, phase })));
}

const isCompleted = ({ status }: TodoItem) => status === 'completed' || status === 'done';

/** The items by what they are about; repeated ones pair up in their order. */
function itemsByKey({ items }: TodoSnapshot): ReadonlyMap<string, TodoItem> {
  const repeated = new Map<string, number>();
  const keyed = new Map<string, TodoItem>();
  for (const item of items) {
    const key = JSON.stringify([item.phase ?? '', item.content]);
    const count = repeated.get(key) ?? 0;
    repeated.set(key, count + 1);
    keyed.set(`${key}/${count}`, item);
  }
  return keyed;
}

export function todoSnapshotDelta(previous: TodoSnapshot | null, next: TodoSnapshot): string {
  const counter = `（${next.items.filter(isCompleted).length}/${next.items.length}）`;
  if (previous === null) return `建立待办清单${counter}`;
  const before = itemsByKey(previous);
  const after = itemsByKey(next);
  const turned = (holds: (item: TodoItem) => boolean) =>
    [...after]
      .filter(([key, item]) => {
        const match = before.get(key);
        return holds(item) && (match === undefined || !holds(match));
      })
      .map(([, item]) => item);
  const phrase = (verb: string, items: readonly TodoItem[], named: TodoItem | undefined) =>
    named === undefined ? [] : [`${verb}「${named.content}」${items.length > 1 ? ` 等 ${items.length} 项` : ''}`];
  const counted = (verb: string, keys: ReadonlyMap<string, TodoItem>, others: ReadonlyMap<string, TodoItem>) => {
    const count = [...keys.keys()].filter((key) => !others.has(key)).length;
    return count > 0 ? [`${verb} ${count} 项`] : [];
  };
  const completed = turned(isCompleted);
  const [started, abandoned, blocked] = ['in_progress', 'abandoned', 'blocked'].map((status) => turned((item) => item.status === status));
  const phrases = [
    ...phrase('完成', completed, completed.at(-1)),
    ...phrase('开始', started ?? [], started?.[0]),
    ...phrase('放弃', abandoned ?? [], abandoned?.[0]),
    ...phrase('阻塞', blocked ?? [], blocked?.[0]),
    ...counted('新增', after, before),
    ...counted('移除', before, after),
  ];
  return `${phrases.length > 0 ? phrases.join('；') : '更新待办清单'}${counter}`;
}

interface TodoDisplay {
  /** Null when the list of the last call cannot be read. */
  readonly snapshot: TodoSnapshot | null;
  readonly delta?: string;
}

/** What a call changed, with the list before it. A long session has hundreds of calls, and all are drawn again with each event. */
const known = new WeakMap<TodoSnapshot, { readonly previous: TodoSnapshot | null; readonly delta: string | undefined }>();

/** Undefined when both say the same. */
function changeBetween(previous: TodoSnapshot | null, next: TodoSnapshot): string | undefined {
  const last = known.get(next);
  if (last?.previous === previous) return last.delta;
  const isSame = previous !== null && todoSnapshotKey(previous) === todoSnapshotKey(next);
  const delta = isSame ? undefined : todoSnapshotDelta(previous, next);
  known.set(next, { previous, delta });
  return delta;
}

/** The calls that show: those that changed the list, and the last one even when its list cannot be read. */
export function projectTodoDisplays(
  calls: readonly { readonly id: string; readonly snapshot: TodoSnapshot | null }[],
): ReadonlyMap<string, TodoDisplay> {
  const displays = new Map<string, TodoDisplay>();
  let last: TodoSnapshot | null = null;
  for (const { id, snapshot } of calls) {
    if (snapshot === null) continue;
    const delta = changeBetween(last, snapshot);
    if (delta !== undefined) displays.set(id, { snapshot, delta });
    last = snapshot;
  }
  const newest = calls.at(-1);
  if (newest?.snapshot === null) displays.set(newest.id, { snapshot: null });
  return displays;
}
