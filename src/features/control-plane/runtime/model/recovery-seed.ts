// What a new generation takes over from the last state that the user saw, and what the app shows when there is none.
import { RUNTIME_RECOVERY_NOTICE } from '../../connection/model/connection-path-view';
import { persistedRuntimeConfig } from '../../core/runtime-config';
import { DOMAIN_FIELDS } from '../../core/state';
import type { RuntimeData, UiData } from '../../core/state';

/** These pass with what is on screen, or are the computer's own. Everything else there the user has set. */
const passing: readonly string[] = ['railDragging', 'favEditing', 'toolGroupStyle', 'error', 'notice'] satisfies (keyof UiData)[];

const settingsOf = (state: RuntimeData): Partial<UiData> =>
  Object.fromEntries(DOMAIN_FIELDS.ui.filter((name) => !passing.includes(name)).map((name) => [name, state[name]]));

/** A passive generation stands for good until the user acts: it shows what there is and says how to go on. */
export function recoverySeed(state: RuntimeData, passive: boolean): Partial<RuntimeData> {
  return {
    runtimeConfig: persistedRuntimeConfig(state.runtimeConfig),
    selectedDeviceId: state.selectedDeviceId,
    deviceSelectionState: state.deviceSelectionState,
    accountUser: state.accountUser,
    accountAccessToken: state.accountAccessToken,
    accountRefreshToken: state.accountRefreshToken,
    ...settingsOf(state),
    accessToken: null,
    hydrated: passive,
    connectionState: passive ? 'error' : state.selectedDeviceId === null ? 'needs-setup' : 'connecting',
    connectionFence: passive ? 'manual_recovery' : 'none',
    realtimeHealth: 'offline',
    error: passive ? RUNTIME_RECOVERY_NOTICE : null,
  };
}

/** Laid over the last state when no generation runs any more. */
export const unavailableState: Partial<RuntimeData> = {
  connectionState: 'error',
  connectionFence: 'manual_recovery',
  realtimeHealth: 'offline',
  accessToken: null,
  transportMode: 'tunnel',
  lanTicket: null,
  dcActive: false,
  hydrated: true,
  error: RUNTIME_RECOVERY_NOTICE,
};
