// Every change of a session, with the events that tell the phones of it. The same pen writes live turns and old history.
import type { JsonRecord } from '../../../lib/json';
import type { MobileMessage, MobilePart, MobileViewItem } from '../../../shared/agent-contract/mobile-sync/view';
import type { EngineEvent } from '../event-log';
import { queueFacts, type Session, type StopEpisode, type Subagent, type Todo, type ToolCall } from './session';

interface Page {
  read(): Session;
  write(session: Session, events: readonly EngineEvent[]): void;
  now(): number;
}

type ViewFields = Pick<Session, 'queue' | 'receipts' | 'busy' | 'turnStartedAt' | 'terminal'>;

export type SessionPen = ReturnType<typeof createSessionPen>;

export function createSessionPen({ read, write, now }: Page) {
  // The version is set last, so a change that carries a whole session, as the one from change
  // does, cannot put an old version back.
  const note = (change: Partial<Session>, ...events: readonly EngineEvent[]) => {
    const session = read();
    write({ ...session, ...change, version: session.version + 1 }, events);
  };

  /** One step of the view: changed messages and fields, as one revision. */
  const change = (fields: Partial<ViewFields>, items: readonly MobileViewItem[] = [], removed: readonly string[] = []) => {
    const before = read();
    // An item whose message names another one as its predecessor takes that one's place, so the
    // old id counts as gone although no caller listed it.
    const continued = items.flatMap(({ message: { id, previousMessageId } }) =>
      previousMessageId === undefined || previousMessageId === id ? [] : [previousMessageId],
    );
    const gone = new Set([...removed, ...continued]);
    const changed = new Map(items.map((item) => [item.message.id, item]));
    // Items that come again under the same id are taken out here and put back with the new ones
    // below, which keeps one item per id.
    const kept = before.items.filter(({ message }) => !gone.has(message.id) && !changed.has(message.id));
    const after: Session = {
      ...before,
      ...fields,
      receipts: { ...before.receipts, ...fields.receipts },
      revision: before.revision + 1,
      items: [...kept, ...items].sort((a, b) => a.ordinal - b.ordinal),
      removed: [...before.removed, ...gone],
      updatedAt: now(),
    };
    const { epoch, revision, queue, busy, turnStartedAt, terminal } = after;
    // Judged against the items before the change. A message that continues another is not new, so
    // it gets no message.start, only a message.end once it no longer streams.
    const isNew = ({ message }: MobileViewItem) =>
      message.previousMessageId === undefined && !before.items.some((item) => item.message.id === message.id);
    // The order matters to readers of the log: first the view change, with prevRevision to show
    // which state it builds on, then the events for readers of messages. Those about queue and
    // status are sent only when the caller passed these fields, while the view change carries the
    // current values each time. Ids replaced by a continuation are in the view's removed list but
    // get no message.removed.
    note(
      after,
      {
        type: 'session.view',
        only: 'views',
        data: {
          version: 1,
          kind: 'change',
          epoch,
          revision,
          prevRevision: before.revision,
          items,
          removed: [...gone],
          receipts: fields.receipts ?? {},
          queue,
          busy,
          turnStartedAt,
          ...(terminal === undefined ? {} : { terminal }),
        },
      },
      ...items.flatMap((item): EngineEvent[] => [
        ...(isNew(item) ? [{ type: 'message.start', only: 'messages' as const, data: item.message }] : []),
        ...(item.streaming ? [] : [{ type: 'message.end', only: 'messages' as const, data: item.message }]),
      ]),
      ...removed.map((messageId): EngineEvent => ({ type: 'message.removed', only: 'messages', data: { messageId } })),
      ...(fields.queue === undefined ? [] : [{ type: 'queue.snapshot', only: 'messages' as const, data: queueFacts(after) }]),
      ...(fields.busy === undefined
        ? []
        : [{ type: 'session.status', only: 'messages' as const, data: { status: busy ? 'busy' : 'idle', turnStartedAt } }]),
    );
  };

  // Throws for an unknown id, so that finishing or extending a removed message cannot quietly
  // create a new one.
  const itemOf = (messageId: string) => {
    const item = read().items.find(({ message }) => message.id === messageId);
    if (item === undefined) throw new Error(`no message ${messageId}`);
    return item;
  };
  // Relies on the items being sorted: the last one has the highest ordinal. An empty session gives
  // -1 + 1 = 0.
  const ordinal = () => (read().items.at(-1)?.ordinal ?? -1) + 1;

  return {
    read,
    now,
    note,
    change,

    addMessage(message: MobileMessage, streaming = false, fields: Partial<ViewFields> = {}) {
      change(fields, [{ ordinal: ordinal(), contentVersion: 1, streaming, message }]);
    },

    /** Ends or replaces a message; `id` may name the one that continues it. */
    finishMessage(messageId: string, fields: Partial<MobileMessage>, view: Partial<ViewFields> = {}) {
      const item = itemOf(messageId);
      // To continue under a new id, the fields need both the new id and previousMessageId with the
      // old one; without the latter the old item would stay beside the new one. The ordinal is
      // kept, so the message stays in its place.
      change(view, [{ ...item, contentVersion: item.contentVersion + 1, streaming: false, message: { ...item.message, ...fields } }]);
    },

    addPart(messageId: string, part: MobilePart) {
      const item = itemOf(messageId);
      // The streaming flag is left alone, so a part added to a finished message makes change send
      // message.end again with the full parts.
      const message = { ...item.message, parts: [...item.message.parts, part] };
      change({}, [{ ...item, contentVersion: item.contentVersion + 1, message }]);
    },

    /** Adds to the text of a part, which begins with it; no new revision. */
    stream(messageId: string, partId: string, partType: 'text' | 'thinking', delta: string) {
      const session = read();
      const item = itemOf(messageId);
      const present = item.message.parts.find(({ id }) => id === partId);
      // The text before this delta. Its length is sent as the offset: with "Hel" there and "lo"
      // arriving, the offset is 3 and the stored text becomes "Hello". A part that is not there
      // yet starts at 0.
      const text = present?.text ?? '';
      const part = { id: partId, kind: partType, text: text + delta };
      // The part is built afresh from id, kind and text, so other fields of the old one do not
      // carry over. A part replaced in place keeps its position among the others.
      const parts = present === undefined ? [...item.message.parts, part] : item.message.parts.map((old) => (old === present ? part : old));
      const next = { ...item, contentVersion: item.contentVersion + 1, message: { ...item.message, parts } };
      const said = { messageId, partId, partType, delta };
      // The item is found by identity, which works because session and item were read from the
      // same record with no write between. The revision stays, so contentVersion and offset are
      // what orders the deltas.
      note(
        { items: session.items.map((old) => (old === item ? next : old)) },
        {
          type: 'session.view.delta',
          only: 'views',
          data: {
            version: 1,
            kind: 'delta',
            epoch: session.epoch,
            revision: session.revision,
            ...said,
            offset: text.length,
            contentVersion: next.contentVersion,
          },
        },
        { type: 'message.delta', only: 'messages', data: said },
      );
    },

    startTool(call: ToolCall) {
      note({ tools: [...read().tools, call] }, { type: 'tool.start', data: call });
    },

    endTool(toolCallId: string, end: Partial<ToolCall> & { readonly status: 'success' | 'error' }) {
      // The stored call keeps fileChanges as a plain field; only the event wraps them, which is
      // why they are split off here.
      const { fileChanges, ...fields } = end;
      // A clock that ran backwards gives 0, not a negative duration. With an unknown id no call
      // changes, yet the event still goes out, without a duration.
      const tools = read().tools.map((call) =>
        call.toolCallId === toolCallId ? { ...call, ...end, durationMs: Math.max(0, now() - call.startedAt) } : call,
      );
      const durationMs = tools.find((call) => call.toolCallId === toolCallId)?.['durationMs'];
      note(
        { tools },
        {
          type: 'tool.end',
          data: { ...fields, toolCallId, durationMs, ...(fileChanges === undefined ? {} : { fenn: { fileChanges } }) },
        },
      );
    },

    /** What a call says of itself while it runs. */
    updateTool(toolCallId: string, partial: Partial<Pick<ToolCall, 'title' | 'args'>>) {
      const tools = read().tools.map((call) => (call.toolCallId === toolCallId ? { ...call, ...partial } : call));
      note({ tools }, { type: 'tool.update', data: { toolCallId, partial } });
    },

    setTodos(todos: readonly Todo[]) {
      note({ todos }, { type: 'todo.updated', data: { todos } });
    },

    startSubagent(subagent: Subagent) {
      note({ subagents: [...read().subagents, subagent] }, { type: 'subagent.start', data: subagent });
    },

    changeSubagent(subagentId: string, type: 'subagent.progress' | 'subagent.end', fields: Partial<Subagent>, status?: string) {
      // The record takes its status from fields, the event from the extra argument when there is
      // one. subagentId comes last, so fields cannot change whom the event speaks of.
      note(
        { subagents: read().subagents.map((subagent) => (subagent.subagentId === subagentId ? { ...subagent, ...fields } : subagent)) },
        { type, data: { ...fields, ...(status === undefined ? {} : { status }), subagentId } },
      );
    },

    /** `how` is the event's word for it; none when all went well. */
    endSubagent(subagentId: string, how: 'failed' | 'aborted' | undefined, fields: Partial<Subagent> = {}) {
      // Record and event use different words: no `how` is stored as done and told as completed,
      // failed is stored as error and told as failed, aborted is the same in both.
      const status = how === undefined ? 'done' : how === 'failed' ? 'error' : how;
      // Called through `this`, so endSubagent must be invoked on the pen and not taken out of it
      // as a bare function.
      this.changeSubagent(subagentId, 'subagent.end', { ...fields, status }, how ?? 'completed');
    },

    setStats(stats: JsonRecord) {
      note({ stats }, { type: 'stats.updated', data: stats });
    },

    setStop(stop: StopEpisode) {
      // read still returns the old stop at this point, so the new one is laid over it for the
      // event.
      note({ stop }, { type: 'queue.snapshot', data: queueFacts({ ...read(), stop }) });
    },

    /** Adds an entry that is no message to one of the lists that a page carries. */
    mark(list: string, entry: JsonRecord & { readonly id: string }, ...events: readonly EngineEvent[]) {
      const { marks } = read();
      // The time of the entry is now unless it brings its own ts, which wins because it is spread
      // later. Pages choose marks by that ts. A list that does not exist yet begins here.
      note({ marks: { ...marks, [list]: [...(marks[list] ?? []), { ts: now(), ...entry }] } }, ...events);
    },
  };
}
