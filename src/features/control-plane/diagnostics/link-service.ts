// Asks the link service for the user who is signed in. Their token goes to this address only: redirects are refused.
import type { Clock } from '../../../../lib/clock';
import { withoutEnd } from '../../../../lib/cut-text';
import { RequestBudget } from '../../../../lib/request-budget';
import type { Http } from '../../../platform/http/port';

const UPLOAD_TIMEOUT_MS = 15_000;

export interface LinkCredentials {
  readonly baseUrl: string;
  readonly token: string;
}

interface LinkRequest {
  readonly method: string;
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: string;
  readonly signal?: AbortSignal;
}

export interface LinkReply {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  /** Empty when it did not arrive whole. */
  readonly text: string;
}

export type AskLinkService = (credentials: LinkCredentials, request: LinkRequest) => Promise<LinkReply>;

export function createLinkService(http: Http, clock: Clock): AskLinkService {
  return async ({ baseUrl, token }, { path, signal, headers, ...request }) => {
    const budget = new RequestBudget(clock, UPLOAD_TIMEOUT_MS, [signal]);
    try {
      const reply = await budget.run(() =>
        http.request({
          ...request,
          url: withoutEnd(baseUrl, '/') + path,
          headers: { Authorization: `Bearer ${token}`, ...headers },
          signal: budget.signal,
          refuseRedirects: true,
        }),
      );
      const text = await budget.run(() => reply.text()).catch(() => '');
      return { status: reply.status, headers: reply.headers, text };
    } finally {
      budget.dispose();
    }
  };
}
