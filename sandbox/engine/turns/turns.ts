// The assistant at work: one turn a session at a time, prompts waiting behind it, and the way to stop it.
import { wait, type Clock } from '../../../lib/clock';
import { abortError, isAbort } from '../../../lib/coded-error';
import { canonicalUserMessageId } from '../../../lib/sha256';
import type { MobilePart } from '../../../shared/agent-contract/mobile-sync/view';
import type { PromptAcceptance } from '../../../shared/agent-contract/prompt-acceptance';
import type { Interactions } from './interactions';
import { playSteps, type LastMessage, type Pause, type Player, type Step } from './script';
import type { Session, StopEpisode } from '../sessions/session';
import type { SessionBook } from '../sessions/session-book';

interface Prompt {
  readonly text: string;
  readonly clientRequestId?: string;
  /** "steer" reaches a running turn at its next step; anything else waits for its end. */
  readonly queue?: string;
  readonly parts?: readonly MobilePart[];
}

export interface Turns {
  /** Takes a prompt; the same request id is taken once. */
  send(sessionId: string, prompt: Prompt): PromptAcceptance;
  /** Goes on with a turn that was begun elsewhere. */
  resume(sessionId: string, turn: Turn, pause: Pause): void;
  stop(sessionId: string, actionId: string): StopEpisode;
  /** Takes a waiting prompt back. */
  recall(sessionId: string, messageId: string): boolean;
  drain(sessionId: string): void;
  /** The program ends: whatever runs is cut off and waiting prompts are lost. */
  halt(): void;
}

export type Turn = Generator<Pause, LastMessage, unknown>;

interface TurnsOptions {
  readonly clock: Clock;
  readonly book: SessionBook;
  readonly interactions: Interactions;
  readonly makeId: (prefix: string) => string;
  readonly scriptFor: (prompt: string, session: Session) => readonly Step[];
  /** How much faster than life. */
  readonly speed: () => number;
}

/** A few characters at a time, as they arrive from a model. */
const asTyped = (text: string): readonly string[] => text.match(/[\s\S]{1,7}/gu) ?? [];

export function createTurns({ clock, book, interactions, makeId, scriptFor, speed }: TurnsOptions): Turns {
  const running = new Map<string, AbortController>();

  const begin = (sessionId: string, text: string): Turn => {
    const pen = book.pen(sessionId);
    const player: Player = { pen, interactions, makeId, pieces: asTyped };
    return playSteps(scriptFor(text, pen.read()), player);
  };

  const admit = (sessionId: string, messageId: string, prompt: Prompt) => {
    const pen = book.pen(sessionId);
    const { text, clientRequestId, parts = [] } = prompt;
    const busy = pen.read().busy;
    pen.addMessage(
      { id: messageId, sessionId, role: 'user', createdAt: pen.now(), parts: [{ id: 'p_0', kind: 'text', text }, ...parts] },
      false,
      {
        queue: pen.read().queue.filter((entry) => entry.messageId !== messageId),
        receipts: {
          [messageId]: {
            state: 'admitted',
            execution: 'confirmed',
            messageId,
            ...(clientRequestId === undefined ? {} : { clientRequestId }),
          },
        },
        busy: true,
        turnStartedAt: busy ? pen.read().turnStartedAt : pen.now(),
      },
    );
  };

  const finish = (sessionId: string, last: LastMessage, reason: 'completed' | 'error' | 'aborted') => {
    const pen = book.pen(sessionId);
    const { turnStartedAt, revision, items } = pen.read();
    const at = pen.now();
    const view = { busy: false, turnStartedAt: null, terminal: { revision: revision + 1, reason, at } };
    if (last === null) pen.change(view);
    else {
      const startedAt = turnStartedAt ?? at;
      // What streamed gets its lasting id now.
      pen.finishMessage(
        last.id,
        { ...last.usage, id: makeId('a'), previousMessageId: last.id, turnTiming: { startedAt, endedAt: at, durationMs: at - startedAt } },
        view,
      );
    }
    const contextUsed = 9000 + items.length * 640;
    const stats = { inputTokens: contextUsed, outputTokens: items.length * 210, cost: 0.014, contextUsed, contextLimit: 200_000 };
    pen.note({ stats }, { type: 'stats.updated', data: stats });
  };

  /** Turn after turn, until nothing waits. */
  const run = async (sessionId: string, first: Turn, pause?: Pause): Promise<void> => {
    const controller = new AbortController();
    running.set(sessionId, controller);
    const { signal } = controller;
    let turn: Turn | undefined = first;
    let pending = pause;
    try {
      while (turn !== undefined) {
        let step: IteratorResult<Pause, LastMessage> = pending === undefined ? turn.next() : { done: false, value: pending };
        pending = undefined;
        while (step.done !== true) {
          const { value } = step;
          const answer: unknown =
            'ms' in value ? await wait(clock, value.ms / speed(), signal) : await interactions.waitFor(value.request, signal);
          const steered = 'ms' in value && value.ms > 60 ? next(sessionId, 'steer') : undefined;
          if (steered !== undefined) book.emit({ type: 'session.activity', data: { intent: '正在并入新的指示' } }, sessionId);
          step = turn.next(answer);
        }
        finish(sessionId, step.value, step.value === null ? 'error' : 'completed');
        const text = next(sessionId);
        turn = text === undefined ? undefined : begin(sessionId, text);
      }
    } catch (error) {
      if (!isAbort(error)) throw error;
    } finally {
      if (running.get(sessionId) === controller) running.delete(sessionId);
    }
  };

  /** Lets the first waiting prompt into the session; answers its text. */
  const next = (sessionId: string, only?: string): string | undefined => {
    const entry = book.get(sessionId)?.queue.find(({ queue }) => only === undefined || queue === only);
    if (entry === undefined) return undefined;
    const { messageId, text } = entry;
    const { clientRequestId } = book.get(sessionId)?.receipts[messageId] ?? {};
    admit(sessionId, messageId, { text, ...(clientRequestId === undefined ? {} : { clientRequestId }) });
    return text;
  };

  const start = (sessionId: string, turn: Turn, pause?: Pause) => {
    void run(sessionId, turn, pause);
  };

  /** Closes what a turn that was cut off leaves open. */
  const cutOff = (sessionId: string) => {
    const controller = running.get(sessionId);
    if (controller === undefined) return false;
    controller.abort(abortError('turn_stopped'));
    running.delete(sessionId);
    interactions.withdraw(sessionId);
    const pen = book.pen(sessionId);
    for (const { toolCallId, status } of pen.read().tools)
      if (status === 'running') pen.endTool(toolCallId, { status: 'error', error: '已停止' });
    for (const { subagentId, status } of pen.read().subagents)
      if (status === 'running') pen.changeSubagent(subagentId, 'subagent.end', { status: 'aborted' });
    const open = pen.read().items.find(({ streaming }) => streaming);
    finish(sessionId, open === undefined ? null : { id: open.message.id, usage: { finishReason: 'aborted' } }, 'aborted');
    return true;
  };

  return {
    send(sessionId, prompt) {
      const { clientRequestId, text } = prompt;
      const messageId = clientRequestId === undefined ? makeId('u') : canonicalUserMessageId(sessionId, clientRequestId);
      const said = { messageId, ...(clientRequestId === undefined ? {} : { clientRequestId }) };
      const pen = book.pen(sessionId);
      const known = pen.read().receipts[messageId];
      if (known !== undefined && known.state !== 'queued') return { ...said, status: 'accepted', execution: 'confirmed' };
      if (running.has(sessionId) || known !== undefined) {
        const waiting = pen.read().queue;
        if (known === undefined) {
          const entry = { messageId, text, timestamp: pen.now(), queue: prompt.queue ?? 'followUp' };
          pen.change({ queue: [...waiting, entry], receipts: { [messageId]: { state: 'queued', ...said } } });
        }
        const position = pen.read().queue.findIndex((entry) => entry.messageId === messageId);
        return { ...said, status: 'queued', execution: 'unconfirmed', queued: true, position, queueDepth: pen.read().queue.length };
      }
      admit(sessionId, messageId, prompt);
      start(sessionId, begin(sessionId, text));
      return { ...said, status: 'accepted', execution: 'confirmed' };
    },

    resume: start,

    stop(sessionId, actionId) {
      const pen = book.pen(sessionId);
      const { stop } = pen.read();
      const stopped = cutOff(sessionId);
      const episode: StopEpisode = {
        epoch: stopped ? stop.epoch + 1 : stop.epoch,
        ownerEpoch: stop.ownerEpoch,
        count: 1,
        phase: 'stopped',
        lastActionId: actionId,
      };
      pen.note({ stop: episode }, { type: 'session.activity', data: { intent: '' } });
      return episode;
    },

    recall(sessionId, messageId) {
      const pen = book.pen(sessionId);
      const { queue, receipts } = pen.read();
      if (!queue.some((entry) => entry.messageId === messageId)) return false;
      const left = queue.filter((entry) => entry.messageId !== messageId);
      pen.change({ queue: left, receipts: { [messageId]: { ...receipts[messageId], state: 'removed' } } });
      return true;
    },

    drain(sessionId) {
      if (running.has(sessionId)) return;
      const text = next(sessionId);
      if (text !== undefined) start(sessionId, begin(sessionId, text));
    },

    halt() {
      for (const sessionId of running.keys()) {
        cutOff(sessionId);
        const pen = book.pen(sessionId);
        const lost = Object.fromEntries(
          pen.read().queue.map(({ messageId }) => [messageId, { ...pen.read().receipts[messageId], state: 'lost' as const }]),
        );
        pen.change({ queue: [], receipts: lost });
      }
    },
  };
}
