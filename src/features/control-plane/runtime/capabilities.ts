// The way to the running generation for parts of the app that do not read the store, such as mini apps and file transfers.
import { codedError } from '../../../../lib/coded-error';
import type { AccountClient } from '../clients/account-client';
import type { RuntimeData } from '../core/state';
import type { RuntimeContext } from './context';
import type { Release } from './lifecycle';

export interface RuntimeCapabilities {
  readonly subscribe: RuntimeContext['subscribe'];
  /** For what people ask of the account service before they are signed in, and for pages that read from it. */
  readonly accountClient: AccountClient;
  /** What says whom the phone works for and how it is connected. */
  displaySnapshot(): DisplaySnapshot;
}

const displayed = [
  'runtimeConfig',
  'accountUser',
  'connectionState',
  'realtimeHealth',
  'realtimeSyncStatus',
  'transportMode',
  'lanTicket',
  'accessToken',
  'dcActive',
  'rtcRoute',
  'directPreparationStatus',
] as const satisfies readonly (keyof RuntimeData)[];
export type DisplaySnapshot = Readonly<Pick<RuntimeData, (typeof displayed)[number]>>;

let current: RuntimeCapabilities | undefined;

/** The result takes them away again, unless those of a newer generation are in their place. */
export function bindDefaultCapabilities(capabilities: RuntimeCapabilities): Release {
  current = capabilities;
  return () => {
    if (current === capabilities) current = undefined;
  };
}

export function defaultCapabilities(): RuntimeCapabilities {
  if (current === undefined) throw codedError('default_runtime_unavailable');
  return current;
}

export function createCapabilities({ read, subscribe, deps }: Pick<RuntimeContext, 'read' | 'subscribe' | 'deps'>): RuntimeCapabilities {
  return {
    subscribe,
    accountClient: deps.calls.account,
    displaySnapshot() {
      const state = read();
      return Object.fromEntries(displayed.map((field) => [field, state[field]])) as unknown as DisplaySnapshot;
    },
  };
}
