// While an answer streams in, nothing about a session changes but the text of that answer. Whoever knows this has very little to
// do, however long the session is.
import { changedKeys } from '../../../../../../lib/growing-map';
import { isTextPart } from './message-delta';
import type { SessionProjection } from './session-projection';
import type { Message } from './session-records';

/** All that rows and extras are made from, besides the messages. */
const OTHERS = [
  'timeline',
  'markers',
  'streaming',
  'tools',
  'subagents',
  'todos',
  'queue',
  'queueItemIds',
  'queueModes',
  'optimistic',
  'busy',
  'expectsView',
  'canonicalRowIds',
] as const satisfies readonly (keyof SessionProjection)[];

const VIEW = ['ready', 'boot', 'epoch'] as const;

function hasOnlyGrown(before: Message | undefined, after: Message | undefined): boolean {
  if (before === undefined || after === undefined || after.role !== 'assistant') return false;
  const fields = Object.keys(after) as readonly (keyof Message)[];
  return (
    fields.length === Object.keys(before).length &&
    fields.every((field) => field === 'parts' || before[field] === after[field]) &&
    before.parts.length <= after.parts.length &&
    after.parts.every((part, index) => {
      const own = before.parts[index];
      return part === own || (isTextPart(part) && (own === undefined || (own.kind === part.kind && own.id === part.id)));
    })
  );
}

/** The answers that have more text than before; undefined when anything else has changed too. */
export function grownMessages(before: SessionProjection, after: SessionProjection): readonly string[] | undefined {
  if (OTHERS.some((field) => before[field] !== after[field])) return undefined;
  if (VIEW.some((field) => before.canonicalView?.[field] !== after.canonicalView?.[field])) return undefined;
  const changed = changedKeys(before.messages, after.messages);
  return changed?.every((id) => hasOnlyGrown(before.messages.get(id), after.messages.get(id))) === true ? changed : undefined;
}
