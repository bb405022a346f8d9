// Whether the computer answers in the home network: it names its own address there, which has to be the one that was asked.
import type { Clock } from '../../../../lib/clock';
import { fieldsOf, textOr } from '../../../../lib/json';
import { RequestBudget } from '../../../../lib/request-budget';
import type { CloudTransport } from '../clients/cloud-transport';

const LIMIT_MS = 1500;

interface ProbeLanDeps {
  readonly clock: Clock;
  readonly send: CloudTransport['boundedFetch'];
}

type ProbeLan = (lanBaseUrl: string, signal?: AbortSignal, parent?: RequestBudget) => Promise<boolean>;

export function createProbeLan({ clock, send }: ProbeLanDeps): ProbeLan {
  return async (lanBaseUrl, signal, parent) => {
    if (lanBaseUrl === '') return false;
    let budget: RequestBudget | undefined;
    try {
      budget = parent?.child([signal], LIMIT_MS) ?? new RequestBudget(clock, LIMIT_MS, [signal]);
      const { status, text } = await send(`${lanBaseUrl}/agent/health`, { signal: budget.signal }, budget.remaining());
      const told = textOr(fieldsOf(JSON.parse(text))['lan_addr'], '').trim();
      return status >= 200 && status < 300 && told !== '' && new URL(told).host === new URL(lanBaseUrl).host;
    } catch {
      return false;
    } finally {
      budget?.dispose();
    }
  };
}
