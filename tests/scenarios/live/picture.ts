// What a user sees of a computer, in lines that two phones can be compared by.
import type { RuntimeData } from '../../../src/features/control-plane/core/state';
import { lineOfRow, lineOfStatus } from '../player/picture';

const open = (requests: Readonly<Record<string, readonly { readonly id: string }[]>>) =>
  Object.entries(requests)
    .flatMap(([session, list]) => list.map(({ id }) => `${session} asks ${id}`))
    .sort();

export function pictureOf(state: RuntimeData): readonly string[] {
  const { conversations, activeSessionRows, activeTailStatus, activeSessionExtras: extras } = state;
  return [
    ...conversations.map(({ id, title, workspaceName, status }) => `${id} ${title} (${workspaceName}) ${status}`).sort(),
    ...open(state.pendingPermissionsByConversation),
    ...open(state.pendingQuestionsByConversation),
    `in ${state.currentWorkspacePath}`,
    // When it has begun is told by whoever has seen it.
    lineOfStatus(activeTailStatus).replace(/ · [\d.]+ s$/, ''),
    ...extras.todos.map(({ content, status }) => `${status}: ${content}`),
    ...activeSessionRows.map(lineOfRow),
  ];
}
