// What a running session asks of the user and still waits for.
import { entryOf, withEntry } from '../../../../../lib/records';

export interface PendingPermission {
  readonly id: string;
  readonly sessionID: string;
  /** What is asked; may be empty. */
  readonly permission: string;
  readonly patterns: readonly string[];
  readonly metadata: Readonly<Record<string, unknown>>;
  /** Patterns that a lasting approval would cover. */
  readonly always: readonly string[];
  readonly sessionApproval?: { readonly label: string };
  readonly tool?: Readonly<Record<string, unknown>>;
}

export interface QuestionChoice {
  readonly question: string;
  readonly header: string;
  readonly options: readonly { readonly label: string; readonly description: string }[];
  readonly multiple: boolean;
  /** Whether the user may type an answer of their own. */
  readonly custom: boolean;
  readonly doneOption?: string;
  readonly selectedOptions?: readonly string[];
}

export interface PendingQuestion {
  readonly id: string;
  readonly sessionID: string;
  readonly questions: readonly QuestionChoice[];
  /** Present when the question is a form of the engine's ask tool. */
  readonly nativeAsk?: readonly unknown[];
  readonly timeout?: number;
  /** Names the tool call that asks, also across its follow-up questions. */
  readonly askIdentity?: Readonly<Record<string, unknown>>;
}

/** By the sessions that ask. */
export type Requests<Request> = Readonly<Record<string, readonly Request[]>>;
export type Asked = Pick<PendingPermission | PendingQuestion, 'id' | 'sessionID'>;

export const withRequest = <Request extends Asked>(open: Requests<Request>, request: Request): Requests<Request> =>
  withEntry(open, request.sessionID, [request, ...(entryOf(open, request.sessionID) ?? []).filter(({ id }) => id !== request.id)]);

/** The very same when it is not among them. */
export function withoutRequest<Request extends Asked>(open: Requests<Request>, sessionId: string, id: unknown): Requests<Request> {
  const asked = entryOf(open, sessionId) ?? [];
  const rest = asked.filter((request) => request.id !== id);
  return rest.length === asked.length ? open : withEntry(open, sessionId, rest);
}
