// Decides what of a saved configuration and a saved login still belongs together.
import { isRecord } from '../../../../../lib/json';
import type { PersistedRuntimeConfig, RuntimeConfig, RuntimeConfigNormalizer } from '../../core/runtime-config';
import { normalizeRuntimeEnvironment } from '../../core/runtime-config';
import type { AccountSession } from '../../storage/account-records';

interface SavedLogin {
  /** Without a computer: that choice is kept for each account on its own. */
  readonly config: PersistedRuntimeConfig;
  readonly session: Partial<AccountSession> | null;
  /** The login was made in another environment and must go. */
  readonly foreign: boolean;
}

export function readSavedLogin(
  saved: Partial<PersistedRuntimeConfig> | null,
  account: Partial<AccountSession> | null,
  defaults: RuntimeConfig,
  normalize: RuntimeConfigNormalizer,
): SavedLogin {
  let normalized: PersistedRuntimeConfig;
  try {
    normalized = normalize({ ...defaults, ...saved });
  } catch (error) {
    if (saved === null) throw error;
    // Damaged, it counts as never saved: it would fail this start and every later one.
    return readSavedLogin(null, account, defaults, normalize);
  }
  const savedEnvironment = saved?.environment ? normalizeRuntimeEnvironment(saved.environment) : undefined;
  const belongs = account !== null && isRecord(account.user) && (account.environment || savedEnvironment) === normalized.environment;
  return {
    config: { ...normalized, deviceId: '', pcBaseUrl: '', workspacePath: '' },
    session: belongs ? account : null,
    foreign: account !== null && !belongs,
  };
}
