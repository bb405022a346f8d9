// What the engine waits for the user to decide: permissions and questions.
import { abortReason } from '../../../lib/coded-error';
import { isText, type JsonRecord } from '../../../lib/json';
import type { EngineEvent } from '../event-log';
import type { AskedQuestion } from './step';

export type Interactions = ReturnType<typeof createInteractions>;

interface InteractionsOptions {
  readonly emit: (event: EngineEvent, sessionId: string) => void;
  readonly makeId: (prefix: string) => string;
}

/**
 * The session's id stands beside the record because facts are open-ended: answer and withdraw read
 * it from here, whatever the record holds.
 */
interface OpenRequest {
  readonly kind: 'permission' | 'question';
  readonly sessionId: string;
  readonly record: JsonRecord;
}

export function createInteractions({ emit, makeId }: InteractionsOptions) {
  // An entry lives from request until answer or withdraw takes it out. Map order is insertion
  // order, so the lists show the oldest request first.
  const open = new Map<string, OpenRequest>();
  // Kept apart from open because a request can be answered with nobody waiting: then the event
  // goes out and no promise is settled.
  const waiting = new Map<string, (answer: unknown) => void>();
  /** Tools that need no permission any more: in one session, or anywhere. */
  const approved = new Set<string>();

  // Stores the request before emitting, so a listener that reads the lists on the event already
  // finds it. Facts are spread last and would override requestId or sessionId in the record,
  // though not the key in the map.
  const request = (kind: OpenRequest['kind'], sessionId: string, facts: JsonRecord) => {
    const requestId = makeId(kind === 'permission' ? 'perm' : 'ask');
    const record = { requestId, sessionId, ...facts };
    open.set(requestId, { kind, sessionId, record });
    emit({ type: `${kind}.requested`, data: record }, sessionId);
    return requestId;
  };
  const records = (wanted: OpenRequest['kind']) => [...open.values()].filter(({ kind }) => kind === wanted).map(({ record }) => record);

  return {
    permissions: () => records('permission'),
    questions: () => records('question'),

    // Two forms of key share one set. After 'session' for bash in s1 it holds 's1 bash', so s1 is
    // no longer asked while s2 still is; after 'always' it holds 'bash', which covers both.
    needsPermission: (sessionId: string, tool: string) => !approved.has(tool) && !approved.has(`${sessionId} ${tool}`),

    requestPermission: (sessionId: string, facts: { readonly tool: string; readonly title: string; readonly args: JsonRecord }) =>
      request('permission', sessionId, { ...facts, suggestions: [`${facts.tool}:*`], sessionApproval: { label: '本会话内都允许' } }),

    /** The questions of the ask tool, all at once. */
    requestAnswer: (sessionId: string, toolCallId: string, questions: readonly AskedQuestion[], timeout?: number) =>
      request('question', sessionId, {
        kind: 'ask',
        title: questions[0]?.question ?? '',
        questions,
        toolCallId,
        ...(timeout === undefined ? {} : { timeout }),
      }),

    /** A question of the older kind. */
    requestChoice: (sessionId: string, facts: JsonRecord) => request('question', sessionId, facts),

    /** False when nobody asked, or somebody else was faster. */
    answer(requestId: string, answer: unknown): boolean {
      const found = open.get(requestId);
      if (found === undefined) return false;
      // Taken out before the event goes out, so a second answer to the same id gets false, even
      // one given from inside a listener.
      open.delete(requestId);
      const { kind, sessionId, record } = found;
      const tool = record['tool'];
      if (kind === 'permission' && isText(tool) && (answer === 'always' || answer === 'session'))
        approved.add(answer === 'always' ? tool : `${sessionId} ${tool}`);
      // The event knows no 'session': that answer is reported as 'allow', while the waiter below
      // receives it unchanged.
      const data =
        kind === 'permission'
          ? { requestId, decision: answer === 'deny' || answer === 'always' ? answer : 'allow' }
          : { requestId, toolCallId: record['toolCallId'], answer };
      emit({ type: `${kind}.resolved`, data }, sessionId);
      waiting.get(requestId)?.(answer);
      waiting.delete(requestId);
      return true;
    },

    /** Settles with the answer; rejects when the turn ends first. */
    waitFor: (requestId: string, signal: AbortSignal) =>
      new Promise<unknown>((resolve, reject) => {
        const leave = () => {
          reject(abortReason(signal));
        };
        signal.addEventListener('abort', leave, { once: true });
        // The listener comes off with the answer; otherwise each answered request would leave one
        // on the signal until it aborts.
        waiting.set(requestId, (answer) => {
          signal.removeEventListener('abort', leave);
          resolve(answer);
        });
      }),

    /** A session's open requests go with its turn. */
    withdraw(sessionId: string) {
      // Deleting from a Map while walking it is well defined in JavaScript: the entries not yet
      // reached are still visited.
      for (const [requestId, entry] of open) {
        if (entry.sessionId !== sessionId) continue;
        open.delete(requestId);
        // The waiter is dropped without being called, so its promise can then settle only through
        // the abort signal given to waitFor.
        waiting.delete(requestId);
        const end = entry.kind === 'permission' ? { decision: 'deny' } : { toolCallId: entry.record['toolCallId'] };
        emit({ type: `${entry.kind}.resolved`, data: { requestId, ...end } }, sessionId);
      }
    },
  };
}
