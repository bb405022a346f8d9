// Any network can have something that answers at the computer's home address. Only the computer knows which run of its program this is,
// so it is asked for that. An answer that the phone does not know yet has to be the one that the computer gives through the cloud. Older
// programs say it only on their line of events.
import { codedError } from '../../../../../lib/coded-error';
import { fieldsOf, parseJson } from '../../../../../lib/json';
import type { RequestBudget } from '../../../../../lib/request-budget';
import { buildOperation } from '../../../../../shared/agent-contract/operations';
import type { ReadReply } from '../../clients/cloud-transport';
import type { PersistedRuntimeConfig } from '../../core/runtime-config';
import { refusesTicket, TICKET_REFUSED } from '../../peers/model/signal-reply';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { runOnLine } from './run-on-line';

interface Home {
  readonly lanBaseUrl: string;
  readonly lanTicket: string;
  readonly config: PersistedRuntimeConfig;
  /** The account's. */
  readonly token: string;
  readonly budget: RequestBudget;
}

export type Recognise = (home: Home) => Promise<boolean>;

const { encodedPath } = buildOperation('pcRuntimeClient.readMobileBootstrap', {});

async function runOf({ status, text }: ReadReply, line: () => Promise<string | undefined>): Promise<unknown> {
  // Older programs do not know the question.
  if (status !== 200 && status !== 404) throw codedError('computer_not_recognised');
  return fieldsOf(fieldsOf(parseJson(text))['owner'])['boot'] ?? line();
}

export function createRecognise({ calls, deps, domains }: Pick<Core, 'calls' | 'deps' | 'domains'>, ask: Ask<'sync'>): Recognise {
  const { boundedFetch, cloudTransportFetch } = calls.cloud;
  const { http } = deps.platform;

  /** Whether the chosen computer answers there. Fails when nobody can tell, and with `TICKET_REFUSED` when it does not take the ticket. */
  return async ({ lanBaseUrl, lanTicket, config, token, budget }) => {
    const { signal } = budget;
    const headers = { Authorization: `Bearer ${lanTicket}` };
    const answer = await boundedFetch(lanBaseUrl + encodedPath, { headers, signal }, budget.remaining());
    if (refusesTicket(answer.status)) throw codedError(TICKET_REFUSED);
    const told = await runOf(answer, () => runOnLine(http, lanBaseUrl, lanTicket, budget));
    if (told === undefined) return false;
    const known = domains.mobileSync.cursor()?.boot ?? (await ask.sync.saved()).cursor?.boot;
    if (told === known) return true;
    const door = `${config.serverBaseUrl}/api/v1/mobile/devices/${encodeURIComponent(config.deviceId)}`;
    const heard = await cloudTransportFetch(door + encodedPath, token, { signal }, budget.remaining(), budget);
    return told === (await runOf(heard, () => runOnLine(http, door, calls.refresh.newestOf(token), budget)));
  };
}
