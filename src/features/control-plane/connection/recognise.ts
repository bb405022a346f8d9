// Any network can answer at the address of the home. Which run of its program this is, only the computer can say, and whoever it has
// told: so the question tells nothing, and an answer that is news has to be what the cloud hears from the computer.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, listOf, parseJson } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import { buildOperation } from '../../../../shared/agent-contract/operations';
import type { PersistedRuntimeConfig } from '../core/runtime-config';
import { TICKET_REFUSED } from '../peers/model/signal-reply';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

interface Home {
  readonly lanBaseUrl: string;
  readonly lanTicket: string;
  readonly config: PersistedRuntimeConfig;
  /** The account's. */
  readonly token: string;
  readonly budget: RequestBudget;
}

const { encodedPath } = buildOperation('pcRuntimeClient.readMobileBootstrap', {});
const { encodedPath: newest } = buildOperation('agentApi.listSessions', { limit: 5, workspace: 'all' });

const sessionsIn = ({ status, text }: Reply): readonly unknown[] =>
  status === 200 ? listOf(fieldsOf(parseJson(text))['sessions']).flatMap((one) => fieldsOf(one)['id'] ?? []) : [];

/** Older computers do not say. */
function runIn({ status, text }: Reply): unknown {
  if (status === 404) return undefined;
  if (status !== 200) throw codedError('computer_not_recognised');
  return fieldsOf(fieldsOf(parseJson(text))['owner'])['boot'];
}

interface Reply {
  readonly status: number;
  readonly text: string;
}

export type Recognise = (home: Home) => Promise<boolean>;

export function createRecognise(
  { cacheOwner, calls, domains, read }: Pick<Core, 'cacheOwner' | 'calls' | 'domains' | 'read'>,
  ask: Ask<'sync'>,
): Recognise {
  const { boundedFetch, cloudTransportFetch } = calls.cloud;
  /** The computer that does not say. */
  let older: string | null = null;

  /** Whether the chosen computer answers there. Fails when nobody can tell, and with `TICKET_REFUSED` when it does not take the ticket. */
  return async ({ lanBaseUrl, lanTicket, config, token, budget }) => {
    const headers = { Authorization: `Bearer ${lanTicket}` };
    const { signal } = budget;
    const here = (path: string) => boundedFetch(`${lanBaseUrl}${path}`, { headers, signal }, budget.remaining());
    const door = `${config.serverBaseUrl}/api/v1/mobile/devices/${encodeURIComponent(config.deviceId)}`;
    const overCloud = (path: string) => cloudTransportFetch(door + path, token, { signal }, budget.remaining(), budget);
    const answer = await here(encodedPath);
    if (answer.status === 401 || answer.status === 403) throw codedError(TICKET_REFUSED);
    const told = runIn(answer);
    const owner = cacheOwner();
    const known = domains.mobileSync.cursor()?.boot ?? (await ask.sync.saved()).cursor?.boot;
    if (told !== undefined && told === known) return true;
    if (told !== undefined || owner === null || older !== owner) {
      const heard = runIn(await overCloud(encodedPath));
      if (told !== heard) return false;
      if (told !== undefined) return true;
      older = owner;
    }
    // Nobody guesses what its sessions are called.
    const sessions = sessionsIn(await here(newest));
    const isAmong = (ids: readonly unknown[]) => sessions.some((id) => ids.includes(id));
    return isAmong(read().conversations.map(({ id }) => id)) || isAmong(sessionsIn(await overCloud(newest)));
  };
}
