// What the engine waits for the user to decide: permissions and questions.
import { isRecord, type JsonRecord } from '../../../lib/json';
import type { EngineEvent } from '../event-log';

export interface AskedQuestion {
  readonly id: string;
  readonly question: string;
  readonly options: readonly { readonly label: string; readonly description?: string }[];
  readonly multi?: boolean;
}

interface Choice {
  readonly selectedOptions: readonly string[];
  readonly customInput?: string;
}

export type Interactions = ReturnType<typeof createInteractions>;

interface InteractionsOptions {
  readonly emit: (event: EngineEvent, sessionId: string) => void;
  readonly makeId: (prefix: string) => string;
}

export function createInteractions({ emit, makeId }: InteractionsOptions) {
  const open = new Map<string, { readonly kind: 'permission' | 'question'; readonly sessionId: string; readonly record: JsonRecord }>();
  const waiting = new Map<string, (answer: unknown) => void>();

  const request = (kind: 'permission' | 'question', sessionId: string, facts: JsonRecord) => {
    const requestId = makeId(kind === 'permission' ? 'perm' : 'ask');
    const record = { requestId, sessionId, ...facts };
    open.set(requestId, { kind, sessionId, record });
    emit({ type: `${kind}.requested`, data: record }, sessionId);
    return requestId;
  };
  const records = (wanted: 'permission' | 'question') =>
    [...open.values()].filter(({ kind }) => kind === wanted).map(({ record }) => record);

  return {
    permissions: () => records('permission'),
    questions: () => records('question'),

    requestPermission: (sessionId: string, facts: { readonly tool: string; readonly title: string; readonly args: JsonRecord }) =>
      request('permission', sessionId, { ...facts, suggestions: [`${facts.tool}:*`], sessionApproval: { label: '本会话内都允许' } }),

    requestAnswer: (sessionId: string, toolCallId: string, questions: readonly AskedQuestion[]) =>
      request('question', sessionId, { kind: 'ask', title: questions[0]?.question ?? '', questions, toolCallId }),

    /** False when nobody asked, or somebody else was faster. */
    answer(requestId: string, answer: unknown): boolean {
      const found = open.get(requestId);
      if (found === undefined) return false;
      open.delete(requestId);
      const { kind, sessionId, record } = found;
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
        waiting.set(requestId, resolve);
        signal.addEventListener('abort', () => {
          reject(signal.reason instanceof Error ? signal.reason : new Error('stopped'));
        });
      }),

    /** A session's open requests go with its turn. */
    withdraw(sessionId: string) {
      for (const [requestId, entry] of open) {
        if (entry.sessionId !== sessionId) continue;
        open.delete(requestId);
        waiting.delete(requestId);
        emit(
          { type: `${entry.kind}.resolved`, data: { requestId, ...(entry.kind === 'permission' ? { decision: 'deny' } : {}) } },
          sessionId,
        );
      }
    },

    /** The answers as the ask tool reports them. */
    detailsOf(questions: readonly AskedQuestion[], answer: unknown): JsonRecord {
      const results = questions.map(({ id, question, options, multi = false }) => ({
        id,
        question,
        multi,
        options: options.map(({ label }) => label),
        ...choiceFor(id, options, answer),
      }));
      return results.length === 1 ? (results[0] ?? {}) : { results };
    },
  };
}

const texts = (value: unknown): readonly string[] =>
  (Array.isArray(value) ? (value as unknown[]) : [value]).filter((text): text is string => typeof text === 'string' && text !== '');

/** Phones answer with a record per question, older ones with a text or a list of texts. */
function choiceFor(id: string, options: AskedQuestion['options'], answer: unknown): Choice {
  const own = isRecord(answer) && Array.isArray(answer['answers']) ? (answer['answers'] as unknown[]).filter(isRecord) : [];
  const found = own.find((entry) => entry['id'] === id);
  if (found !== undefined) {
    const customInput = texts(found['customInput'])[0];
    return { selectedOptions: texts(found['selectedOptions']), ...(customInput === undefined ? {} : { customInput }) };
  }
  const labels = options.map(({ label }) => label);
  const given = texts(answer);
  const free = given.filter((text) => !labels.includes(text));
  return { selectedOptions: given.filter((text) => labels.includes(text)), ...(free.length === 0 ? {} : { customInput: free.join('、') }) };
}
