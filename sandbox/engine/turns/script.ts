// What the assistant does in one turn, as a list of steps, and how it is played into a session.
import type { JsonRecord } from '../../../lib/json';
import type { MobileMessage } from '../../../shared/agent-contract/mobile-sync/view';
import type { AskedQuestion, Interactions } from './interactions';
import type { Todo } from '../sessions/session';
import type { SessionPen } from '../sessions/session-pen';

/**
 * Plays a scripted turn into a session through a generator that hands each wait to its caller.
 * Text and thinking collect in one open message; a tool call closes it, so later text starts a new
 * one. The caller must serve a pause before it calls next, and an answer passed in there becomes
 * the value of the yield. The turn ends with the last step, a refusal or a failure, and a message
 * still open then goes back to the caller to be finished.
 */
export type Step =
  | { readonly think: string }
  | { readonly say: string }
  | {
      readonly run: string;
      readonly title: string;
      readonly args?: JsonRecord;
      readonly result?: string;
      readonly ms?: number;
      /** "path +12 -3": a file that the call changed. */
      readonly files?: readonly string[];
      readonly fails?: string;
      /** Asks first; a refusal ends the call. */
      readonly needs?: string;
    }
  /** "x done", "> running", "open": the whole list each time. */
  | { readonly plan: readonly string[] }
  | { readonly ask: readonly AskedQuestion[]; readonly answered?: readonly string[] }
  | { readonly spawn: string; readonly agents: readonly { readonly name: string; readonly task: string; readonly summary: string }[] }
  | { readonly fail: string };

/** What the player waits for: some time, or the user's answer to a request. */
export type Pause = { readonly ms: number } | { readonly request: string };

export interface Player {
  readonly pen: SessionPen;
  readonly interactions: Interactions;
  /** A fresh id that begins so. */
  readonly makeId: (prefix: string) => string;
  /** Cuts a text into what arrives at a time. */
  readonly pieces: (text: string) => readonly string[];
}

const marks: Readonly<Record<string, Todo['status']>> = { x: 'completed', '>': 'in_progress', '-': 'abandoned', '!': 'blocked' };

/**
 * A mark counts only with a space after it: "x done" gives "done" as completed, while "x-ray"
 * stays whole and pending. An empty line becomes a pending entry without content.
 */
const todoOf = (line: string): Todo => {
  const status = marks[line.charAt(0)];
  return status !== undefined && line.charAt(1) === ' ' ? { content: line.slice(2), status } : { content: line, status: 'pending' };
};

/**
 * "a.ts +12 -3" splits at the spaces into 12 and -3, and Math.abs turns the latter into 3. A
 * missing count is 0. The path must hold no space, or its second half would be read as the
 * additions.
 */
const fileOf = (line: string) => {
  const [path = '', additions = '0', deletions = '0'] = line.split(' ');
  return { path, additions: Math.abs(Number(additions)), deletions: Math.abs(Number(deletions)) };
};

/** The message that ends the turn, still open: whoever ends the turn closes both at once. Null when none is open. */
export type LastMessage = { readonly id: string; readonly usage: Partial<MobileMessage> } | null;

/** Plays the steps; the caller waits as each pause says and hands in the answers. */
export function* playSteps(steps: readonly Step[], { pen, interactions, makeId, pieces }: Player): Generator<Pause, LastMessage, unknown> {
  /** The message that is being written. */
  const draft = { id: null as string | null, parts: 0, words: 0 };

  // Opens a message only when none is open, so whatever writes can call it first. Part numbers
  // restart with the message, but words keep counting over the whole turn.
  const begin = (): string => {
    if (draft.id !== null) return draft.id;
    const id = makeId('a_m');
    Object.assign(draft, { id, parts: 0 });
    pen.addMessage({ id, sessionId: pen.read().id, role: 'assistant', createdAt: pen.now(), parts: [] }, true);
    return id;
  };
  // Worked out from counts, not measured: 10 items and 9 words give 4200 + 3100 = 7300 tokens in
  // and 24 + 9 = 33 out.
  const usage = (): Partial<MobileMessage> => ({
    usage: { inputTokens: 4200 + pen.read().items.length * 310, outputTokens: 24 + draft.words },
  });

  function* write(kind: 'text' | 'thinking', text: string): Generator<Pause> {
    const message = begin();
    const part = `p_${draft.parts++}`;
    for (const piece of pieces(text)) {
      // The wait comes before the piece, so a caller that stops here leaves the piece unwritten.
      yield { ms: kind === 'thinking' ? 30 : 45 };
      pen.stream(message, part, kind, piece);
      // Half the characters, rounded up for each piece: pieces of 7, 7 and 2 characters add 4 + 4
      // + 1 = 9.
      draft.words += Math.ceil(piece.length / 2);
    }
  }

  function* call(tool: string, title: string, args: JsonRecord): Generator<Pause, string> {
    const message = begin();
    const toolCallId = makeId('call');
    pen.addPart(message, { id: `p_${toolCallId}`, kind: 'tool', toolCallId });
    // The call's part has to be in before the message is finished. Clearing the draft afterwards
    // makes later text open a message of its own.
    pen.finishMessage(message, { ...usage(), finishReason: 'toolUse' });
    draft.id = null;
    yield { ms: 120 };
    pen.startTool({ toolCallId, messageId: message, tool, title, args, status: 'running', startedAt: pen.now() });
    return toolCallId;
  }

  for (const step of steps) {
    if ('think' in step) yield* write('thinking', step.think);
    else if ('say' in step) yield* write('text', step.say);
    else if ('plan' in step) {
      const todos = step.plan.map(todoOf);
      const toolCallId = yield* call('todo', '更新待办', {});
      yield { ms: 80 };
      pen.setTodos(todos);
      pen.endTool(toolCallId, { status: 'success', todoSnapshot: { items: todos } });
    } else if ('run' in step) {
      const { run, title, args = {}, result, ms = 900, files, fails, needs } = step;
      const toolCallId = yield* call(run, title, args);
      if (needs !== undefined) {
        const request = interactions.requestPermission(pen.read().id, { tool: run, title: needs, args });
        // The call already shows as running while the user decides. Just "deny" refuses; any other
        // answer lets it go on.
        if ((yield { request }) === 'deny') {
          pen.endTool(toolCallId, { status: 'error', error: '用户拒绝了这次操作' });
          yield* write('text', '好的，我不执行这一步。需要时再告诉我。');
          // Leaves the loop, not the generator: the remaining steps are dropped, and the refusal
          // text just written is returned as the open message.
          break;
        }
      }
      yield { ms };
      // Fields that the step lacks are left out rather than set to undefined. A failed call can
      // still carry a result and changed files.
      pen.endTool(toolCallId, {
        status: fails === undefined ? 'success' : 'error',
        ...(fails === undefined ? {} : { error: fails }),
        ...(result === undefined ? {} : { result }),
        ...(files === undefined ? {} : { fileChanges: files.map(fileOf) }),
      });
    } else if ('ask' in step) {
      const toolCallId = yield* call('ask', step.ask[0]?.question ?? '', { questions: step.ask });
      const request = interactions.requestAnswer(pen.read().id, toolCallId, step.ask);
      const answer = yield { request };
      pen.endTool(toolCallId, { status: 'success', result: { details: interactions.detailsOf(step.ask, answer) } });
    } else if ('spawn' in step) {
      const toolCallId = yield* call('task', step.spawn, { agents: step.agents.length });
      // There is no pause inside this map, so all helpers are started before the first one makes
      // progress.
      const subagents = step.agents.map(({ name, task, summary }) => {
        const subagentId = makeId('sub');
        const startedAt = pen.now();
        pen.startSubagent({ subagentId, parentToolCallId: toolCallId, nickname: name, task, status: 'running', startedAt });
        return { subagentId, summary, startedAt };
      });
      for (const [at, { subagentId, summary, startedAt }] of subagents.entries()) {
        yield { ms: 1400 };
        pen.changeSubagent(subagentId, 'subagent.progress', { toolCount: 3 + at, tokens: 8100 + at * 900, lastText: summary });
        yield { ms: 900 };
        // Counted from the common start, so a later helper includes the wait for earlier ones: by
        // the scripted pauses, 2300 ms for the first and 4600 for the second.
        pen.changeSubagent(subagentId, 'subagent.end', { status: 'done', summary, durationMs: Math.max(0, pen.now() - startedAt) });
      }
      pen.endTool(toolCallId, { status: 'success' });
    } else {
      // Gives the failure a message to sit on even when nothing was written yet. It is finished
      // right here, so the null below tells the caller that nothing is left to close.
      const message = begin();
      pen.finishMessage(message, { finishReason: 'error', error: { message: step.fail, providerId: pen.read().model.providerId } });
      pen.note({}, { type: 'session.error', data: { message: step.fail, messageId: message, providerId: pen.read().model.providerId } });
      return null;
    }
  }
  // Also null after a closing tool call, because call has cleared the draft.
  return draft.id === null ? null : { id: draft.id, usage: usage() };
}
