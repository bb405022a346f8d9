// Builds every service of a generation. Each group of services has its own file here, and one line in each of the lists below.
//
// Services need each other in circles: a group may hold on to `services` while it is built and ask it when it is called.
import { codedError } from '../../../../../lib/coded-error';
import type { PhoneIdentity } from '../../account/phone-identity';
import type { RuntimeContext } from '../context';
import { wireAccount, type AccountServices } from './account';
import { wireConnection, type ConnectionServices } from './connection';
import { wireHydration, type HydrationServices } from './hydration';
import { wirePlatform } from './platform';
import { wirePreferences, type PreferenceServices } from './preferences';
import { wireTelemetry } from './telemetry';

export interface RuntimeServices {
  readonly account: AccountServices;
  readonly connection: ConnectionServices;
  readonly hydration: HydrationServices;
  readonly preferences: PreferenceServices;
}

/** In the order in which they are built. */
const groups = {
  account: wireAccount,
  connection: wireConnection,
  hydration: wireHydration,
  preferences: wirePreferences,
} satisfies { readonly [Group in keyof RuntimeServices]: Wire<RuntimeServices[Group]> };

/** What screens can ask for: the actions of all groups. */
export type RuntimeActions = AccountServices['actions'] &
  Pick<PhoneIdentity, 'ensureQrDeviceIdentity'> &
  ConnectionServices['actions'] &
  HydrationServices['actions'] &
  PreferenceServices['actions'];

type Wire<Services> = (context: RuntimeContext, services: RuntimeServices) => Services;

export function wireServices(context: RuntimeContext): RuntimeActions {
  const built = new Map<string, unknown>();
  const services = {} as RuntimeServices;
  for (const group of Object.keys(groups)) {
    Object.defineProperty(services, group, {
      get() {
        if (!built.has(group)) throw codedError(`${group}_not_built_yet`);
        return built.get(group);
      },
    });
  }
  for (const [group, wire] of Object.entries(groups)) built.set(group, wire(context, services));
  wirePlatform(context, services);
  wireTelemetry(context, services);
  const { account, connection, hydration, preferences } = services;
  const { ensureQrDeviceIdentity } = account.phone;
  return { ...account.actions, ensureQrDeviceIdentity, ...connection.actions, ...hydration.actions, ...preferences.actions };
}
