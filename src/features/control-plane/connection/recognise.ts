// Any network can answer at the address of the home. Which run of its program this is, only the computer can say, and whoever it has
// told: so the question tells nothing, and an answer that is news has to be what the cloud hears from the computer.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, parseJson } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import { buildOperation } from '../../../../shared/agent-contract/operations';
import type { PersistedRuntimeConfig } from '../core/runtime-config';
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

/** Older computers do not say. */
function runIn({ status, text }: { readonly status: number; readonly text: string }): unknown {
  if (status === 404) return undefined;
  if (status !== 200) throw codedError('computer_not_recognised');
  return fieldsOf(fieldsOf(parseJson(text))['owner'])['boot'];
}

export type Recognise = (home: Home) => Promise<boolean>;

export function createRecognise(
  { cacheOwner, calls, domains }: Pick<Core, 'cacheOwner' | 'calls' | 'domains'>,
  ask: Ask<'sync'>,
): Recognise {
  const { boundedFetch, cloudTransportFetch } = calls.cloud;
  /** The computer that does not say. */
  let older: string | null = null;

  /** Whether the chosen computer answers there. Fails when nobody can tell. */
  return async ({ lanBaseUrl, lanTicket, config, token, budget }) => {
    const headers = { Authorization: `Bearer ${lanTicket}` };
    const { signal } = budget;
    const told = runIn(await boundedFetch(`${lanBaseUrl}${encodedPath}`, { headers, signal }, budget.remaining()));
    const owner = cacheOwner();
    const known = domains.mobileSync.cursor()?.boot ?? (await ask.sync.saved()).cursor?.boot;
    if (told === undefined ? owner !== null && older === owner : told === known) return true;
    const url = `${config.serverBaseUrl}/api/v1/mobile/devices/${encodeURIComponent(config.deviceId)}${encodedPath}`;
    const heard = runIn(await cloudTransportFetch(url, token, { signal }, budget.remaining(), budget));
    if (heard === undefined) older = owner;
    return told === heard;
  };
}
