// The assistant at work: one turn a session at a time, prompts waiting behind it, and the way to stop it.
//
//   idle ──first stop──▶ settling ──▶ stopped, or continuing with what waits ──second stop──▶ stopped, and the rest is held
import { wait, type Clock } from '../../../lib/clock';
import { abortError, isAbort } from '../../../lib/coded-error';
import { isText, type JsonRecord } from '../../../lib/json';
import type { PromptAcceptance } from '../../../shared/agent-contract/prompt-acceptance';
import { textOf, type Session, type StopEpisode } from '../sessions/session';
import type { SessionBook } from '../sessions/session-book';
import { createInbox, type Prompt } from './inbox';
import type { Interactions } from './interactions';
import { playSteps, type Turn, type TurnEnd } from './play-steps';
import type { Player } from './scribe';
import type { Pause, Step } from './step';

export interface Turns {
  /** Takes a prompt; the same request id is taken once. */
  send(sessionId: string, prompt: Prompt): PromptAcceptance;
  /** The next prompt is answered "acceptance_unknown" and taken so much later. */
  doubtNext(ms: number): void;
  /** Goes on with a turn that was begun elsewhere. */
  resume(sessionId: string, turn: Turn, pause: Pause): void;
  /** Stops what runs; a repeated action changes nothing. */
  stop(sessionId: string, actionId: string): StopEpisode;
  /** Cuts off what runs, at once. */
  end(sessionId: string): void;
  /** Takes a waiting prompt back. */
  recall(sessionId: string, messageId: string): boolean;
  /** Goes on with what waits; false while a turn runs. */
  drain(sessionId: string): boolean;
  /** The program ends: whatever runs is cut off and waiting prompts are lost. */
  halt(): void;
}

interface TurnsOptions {
  readonly clock: Clock;
  readonly book: SessionBook;
  readonly interactions: Interactions;
  readonly makeId: (prefix: string) => string;
  /** What a streamed answer is called for good. Default: by a new name. */
  readonly lastingId?: (streamed: string) => string;
  readonly picture: (name: string) => JsonRecord;
  readonly scriptFor: (prompt: string, session: Session) => readonly Step[];
  /** How much faster than life; at 0 everybody stands still. */
  readonly speed: () => number;
}

const SETTLE_MS = 700;
/** How often somebody who stands still looks whether it goes on. */
const LOOK_MS = 20;
const UNTITLED = '新会话';

/** A few characters at a time, as they arrive from a model. */
const asTyped = (text: string): readonly string[] => text.match(/[\s\S]{1,7}/gu) ?? [];

export function createTurns(options: TurnsOptions): Turns {
  const { clock, book, interactions, makeId, picture, scriptFor, speed, lastingId = () => makeId('a') } = options;
  const inbox = createInbox({ book, makeId });
  const running = new Map<string, AbortController>();
  let doubtMs: number | undefined;
  /** How often the program has ended: with it goes what it was in doubt about. */
  let ends = 0;

  const begin = (sessionId: string, text: string): Turn => {
    const pen = book.pen(sessionId);
    const player: Player = { pen, interactions, makeId, picture, pieces: asTyped };
    return playSteps(scriptFor(text, pen.read()), player);
  };

  const finish = (sessionId: string, last: TurnEnd['last'], reason: 'completed' | 'error' | 'aborted') => {
    const pen = book.pen(sessionId);
    const { title, turnStartedAt, revision, items } = pen.read();
    const at = pen.now();
    const view = { busy: false, turnStartedAt: null, terminal: { revision: revision + 1, reason, at } };
    if (last === null) pen.change(view);
    else {
      const startedAt = turnStartedAt ?? at;
      const id = lastingId(last.id);
      pen.finishMessage(
        last.id,
        {
          ...last.usage,
          id,
          ...(id !== last.id && { previousMessageId: last.id }),
          turnTiming: { startedAt, endedAt: at, durationMs: at - startedAt },
        },
        view,
      );
    }
    const contextUsed = 9000 + items.length * 640;
    pen.setStats({ inputTokens: contextUsed, outputTokens: items.length * 210, cost: 0.014, contextUsed, contextLimit: 200_000 });
    if (title === UNTITLED) book.name(sessionId, textOf(items.find(({ message }) => message.role === 'user')).slice(0, 24) || UNTITLED);
  };

  const spend = async (ms: number, signal: AbortSignal) => {
    while (speed() === 0) await wait(clock, LOOK_MS, signal);
    await wait(clock, ms / speed(), signal);
  };

  const answerTo = async (pause: Pause, signal: AbortSignal): Promise<unknown> => {
    if ('ms' in pause) return spend(pause.ms, signal);
    const { request, patience } = pause;
    const giveUp = () => void interactions.answer(request, { answers: [], timedOut: true });
    const cancel = patience === undefined ? undefined : clock.schedule(giveUp, patience);
    try {
      return await interactions.waitFor(request, signal);
    } finally {
      cancel?.();
    }
  };

  /** A stop that settled: either something goes on, or all is quiet. */
  const settle = (sessionId: string, goesOn: boolean) => {
    const pen = book.pen(sessionId);
    const { stop } = pen.read();
    if (stop.phase === 'settling' || stop.phase === 'continuing') pen.setStop({ ...stop, phase: goesOn ? 'continuing' : 'stopped' });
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
        let step: IteratorResult<Pause, TurnEnd> = pending === undefined ? turn.next() : { done: false, value: pending };
        pending = undefined;
        while (step.done !== true) {
          const { value } = step;
          const answer = await answerTo(value, signal);
          if ('ms' in value && value.ms > 60 && inbox.next(sessionId, 'steer') !== undefined)
            book.emit({ type: 'session.activity', data: { intent: '正在并入新的指示' } }, sessionId);
          step = turn.next(answer);
        }
        finish(sessionId, step.value.last, step.value.reason);
        const prompt = inbox.next(sessionId);
        settle(sessionId, prompt !== undefined);
        turn = prompt === undefined ? undefined : begin(sessionId, prompt.text);
      }
    } catch (error) {
      if (!isAbort(error)) throw error;
    } finally {
      if (running.get(sessionId) === controller) running.delete(sessionId);
    }
  };
  const start = (sessionId: string, turn: Turn, pause?: Pause) => {
    void run(sessionId, turn, pause);
  };

  /** Closes what a turn that was cut off leaves open. */
  const cutOff = (sessionId: string) => {
    const controller = running.get(sessionId);
    if (controller === undefined) return;
    controller.abort(abortError('turn_stopped'));
    running.delete(sessionId);
    interactions.withdraw(sessionId);
    const pen = book.pen(sessionId);
    for (const { toolCallId, status } of pen.read().tools)
      if (status === 'running') pen.endTool(toolCallId, { status: 'error', error: '已停止' });
    for (const { subagentId, status } of pen.read().subagents) if (status === 'running') pen.endSubagent(subagentId, 'aborted');
    const open = pen.read().items.find(({ streaming }) => streaming);
    finish(sessionId, open === undefined ? null : { id: open.message.id, usage: { finishReason: 'aborted' } }, 'aborted');
  };

  /** Begins with the first waiting prompt, if there is one. */
  const goOn = (sessionId: string): boolean => {
    const prompt = inbox.next(sessionId);
    if (prompt !== undefined) start(sessionId, begin(sessionId, prompt.text));
    return prompt !== undefined;
  };

  /** A turn that the user begins knows nothing of earlier stops. */
  const newEpisode = (sessionId: string) => {
    const pen = book.pen(sessionId);
    const { epoch, ownerEpoch, count } = pen.read().stop;
    if (count > 0) pen.setStop({ epoch: epoch + 1, ownerEpoch, count: 0, phase: 'idle' });
  };

  /** Tries the failed turn again; "completed" when there is none. */
  const retry = (sessionId: string, messageId: string, prompt: Prompt): PromptAcceptance['status'] => {
    const pen = book.pen(sessionId);
    const failed = pen.read().terminal?.reason === 'error' && !running.has(sessionId);
    const receipt = { ...inbox.receiptOf(messageId, prompt, 'admitted'), localCompleted: !failed };
    pen.change({ receipts: { [messageId]: receipt }, ...(failed ? { busy: true, turnStartedAt: pen.now() } : {}) });
    if (failed) start(sessionId, begin(sessionId, prompt.text));
    return failed ? 'accepted' : 'completed';
  };

  const take = (sessionId: string, messageId: string, prompt: Prompt): PromptAcceptance => {
    const accepted = { messageId, status: 'accepted', execution: 'confirmed' } as const;
    if (inbox.isDone(sessionId, messageId)) return accepted;
    if (running.has(sessionId)) return inbox.queue(sessionId, messageId, prompt);
    newEpisode(sessionId);
    if (prompt.text === '/retry') return { ...accepted, status: retry(sessionId, messageId, prompt) ?? 'accepted' };
    inbox.admit(sessionId, messageId, prompt);
    start(sessionId, begin(sessionId, prompt.text));
    return accepted;
  };

  return {
    send(sessionId, prompt) {
      const { clientRequestId } = prompt;
      const messageId = inbox.idOf(sessionId, prompt);
      const said = isText(clientRequestId) ? { clientRequestId } : {};
      if (doubtMs === undefined) return { ...take(sessionId, messageId, prompt), ...said, stopEpisode: book.get(sessionId)?.stop };
      const run = ends;
      clock.schedule(() => run === ends && book.get(sessionId) && take(sessionId, messageId, prompt), doubtMs);
      doubtMs = undefined;
      return { messageId, ...said, status: 'acceptance_unknown', execution: 'unconfirmed' };
    },
    doubtNext(ms) {
      doubtMs = ms;
    },

    resume: start,

    stop(sessionId, actionId) {
      const pen = book.pen(sessionId);
      const { stop } = pen.read();
      const controller = running.get(sessionId);
      if (controller === undefined || actionId === stop.lastActionId) return stop;
      if (stop.count > 0) {
        cutOff(sessionId);
        pen.setStop({ ...stop, count: 2, phase: 'stopped', lastActionId: actionId });
      } else {
        pen.setStop({ ...stop, count: 1, phase: 'settling', lastActionId: actionId });
        const over = () => {
          if (pen.read().stop.phase !== 'settling') return;
          cutOff(sessionId);
          settle(sessionId, goOn(sessionId));
        };
        spend(SETTLE_MS, controller.signal).then(over, () => undefined);
      }
      return pen.read().stop;
    },
    end: cutOff,

    recall: inbox.recall,
    drain(sessionId) {
      if (running.has(sessionId)) return false;
      newEpisode(sessionId);
      goOn(sessionId);
      return true;
    },

    halt() {
      ends++;
      for (const sessionId of running.keys()) cutOff(sessionId);
      for (const { id } of book.all()) inbox.lose(id);
    },
  };
}
