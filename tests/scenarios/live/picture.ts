// What a user sees of a computer, in lines that two phones can be compared by.
import type { RuntimeData } from '../../../src/features/control-plane/core/state';
import type { ChatRow } from '../../../src/features/control-plane/sessions/model/rows/chat-row';
import { lineOfRow, lineOfStatus } from '../player/picture';

const open = (requests: Readonly<Record<string, readonly { readonly id: string }[]>>) =>
  Object.entries(requests)
    .flatMap(([session, list]) => list.map(({ id }) => `${session} asks ${id}`))
    .sort();

const linesOf = (row: ChatRow) => {
  // A row between them parts the tools of a turn into two groups.
  if (row.kind === 'tool-group') return row.items.map(({ status, title }) => `${status} ${title}`);
  // What is new in a list is told by the one before, which may lie further back.
  return [row.kind === 'todo' ? row.items.map(({ status, content }) => `${status} ${content}`).join(', ') : lineOfRow(row)];
};

export interface Picture {
  readonly around: readonly string[];
  /** What the open session has set out to do. */
  readonly tasks: readonly string[];
  readonly rows: readonly string[];
}

export function pictureOf(state: RuntimeData): Picture {
  const { conversations, activeSessionRows, activeTailStatus, activeSessionExtras: extras } = state;
  const around = [
    // That a turn has failed only those know who were there.
    ...conversations
      .map(({ id, title, workspaceName, status }) => `${id} ${title} (${workspaceName}) ${status === 'attention' ? 'idle' : status}`)
      .sort(),
    ...open(state.pendingPermissionsByConversation),
    ...open(state.pendingQuestionsByConversation),
    `in ${state.currentWorkspacePath}`,
    // When it has begun is told by whoever has seen it.
    lineOfStatus(activeTailStatus).replace(/ · [\d.]+ s$/, ''),
  ];
  const tasks = extras.todos.map(({ content, status }) => `${status}: ${content}`);
  // The same is true of what was allowed.
  return { around, tasks, rows: activeSessionRows.filter(({ kind }) => kind !== 'permission').flatMap(linesOf) };
}

/** What a phone shows that another does not that has just read everything. One of them may have looked further back. */
export function differences(seen: Picture, fresh: Picture): readonly string[] {
  const common = Math.min(seen.rows.length, fresh.rows.length);
  const [rows = [], freshRows = []] = [seen, fresh].map((picture) => picture.rows.slice(picture.rows.length - common));
  const pairs = [
    [seen.around, fresh.around],
    [seen.tasks, fresh.tasks],
    [rows, freshRows],
  ] as const;
  const found = pairs.flatMap(([own, theirs]) => [
    ...own.filter((line) => !theirs.includes(line)).map((line) => `+ ${line}`),
    ...theirs.filter((line) => !own.includes(line)).map((line) => `- ${line}`),
  ]);
  return found.length > 0 || rows.every((line, at) => line === freshRows[at]) ? found : ['the rows stand in another order'];
}
