// Asking the cloud server for what a peer road needs: a ticket, credentials, the answer to an offer.
import { parseJson } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import type { CloudTransport } from '../clients/cloud-transport';
import type { PersistedRuntimeConfig } from '../core/runtime-config';

/** In whose name it is asked, and by which way: that of the running generation. */
export interface CloudAccess {
  readonly config: Omit<PersistedRuntimeConfig, 'workspacePath' | 'pcBaseUrl'>;
  /** Of the account. */
  readonly accessToken: string;
  readonly accountId: string | null;
  readonly phoneId: string;
  readonly send: CloudTransport['cloudTransportFetch'];
}

interface CloudReply {
  readonly ok: boolean;
  readonly status: number;
  /** Undefined when it is no JSON. */
  readonly body: unknown;
}

/** Where the server takes calls for the chosen computer. */
export const computerPath = ({ config }: CloudAccess, path: string) =>
  `/api/v1/mobile/devices/${encodeURIComponent(config.deviceId)}${path}`;

export async function postToCloud(
  access: CloudAccess,
  path: string,
  body: object,
  limitMs: number,
  budget: RequestBudget,
): Promise<CloudReply> {
  const { config, accessToken, send } = access;
  const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
  const { status, text } = await send(config.serverBaseUrl + path, accessToken, request, limitMs, budget);
  return { ok: status >= 200 && status < 300, status, body: parseJson(text) };
}
