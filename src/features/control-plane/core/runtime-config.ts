// Which services the phone works with, which computer is chosen and which workspace on it is current.
//
// Four state domains own the record, member by member. Everything but the LAN address is saved.
import { readUrl } from '../../../../lib/read-url';
import { bindRequestBudget, getRequestBudget } from '../../../../lib/request-budget';
import type { AppConfig } from '../../../platform/app-config/port';
import { normalizeBaseUrl } from './base-url';

type RuntimeEnvironment = 'production' | 'test' | 'dev';

export interface RuntimeConfig {
  readonly environment: RuntimeEnvironment;
  readonly accountBaseUrl: string;
  readonly serverBaseUrl: string;
  /** The chosen computer; empty when none is chosen. */
  readonly deviceId: string;
  readonly pcBaseUrl: string;
  readonly workspacePath: string;
  /** Where the computer answers on the local network while that way is in use. */
  readonly lanBaseUrl?: string;
}

export type PersistedRuntimeConfig = Omit<RuntimeConfig, 'lanBaseUrl'>;

export const ACCOUNT_CONFIG_FIELDS = ['runtimeConfig.environment', 'runtimeConfig.accountBaseUrl', 'runtimeConfig.serverBaseUrl'] as const;
export const DEVICE_CONFIG_FIELDS = ['runtimeConfig.deviceId', 'runtimeConfig.pcBaseUrl'] as const;
export const WORKSPACE_CONFIG_FIELDS = ['runtimeConfig.workspacePath'] as const;
export const CONNECTION_CONFIG_FIELDS = ['runtimeConfig.lanBaseUrl'] as const;

export function normalizeRuntimeEnvironment(value: string | null | undefined): RuntimeEnvironment {
  const word = (value ?? '').trim().toLowerCase();
  if (word === 'production' || word === 'prod') return 'production';
  return word === 'test' ? 'test' : 'dev';
}

const DEVELOPMENT_ACCOUNT_PORT = 18080;

/** During development the account service runs on the machine that serves the app. */
function developmentAccountUrl(developmentHost: string): string {
  const url = readUrl(`http://${developmentHost}`);
  return url === null ? '' : `http://${url.hostname}:${DEVELOPMENT_ACCOUNT_PORT}`;
}

type BuildSettings = Pick<
  AppConfig,
  'environment' | 'accountBaseUrl' | 'serverBaseUrl' | 'orvoPcBaseUrl' | 'orvoWorkspacePath' | 'developmentHost'
>;

/** What a build starts from; a saved configuration wins over it. */
export function createRuntimeConfigDefaults(app: BuildSettings): RuntimeConfig {
  const environment = normalizeRuntimeEnvironment(app.environment === '' ? 'production' : app.environment);
  return {
    environment,
    accountBaseUrl: environment === 'dev' ? developmentAccountUrl(app.developmentHost) : app.accountBaseUrl,
    serverBaseUrl: app.serverBaseUrl,
    deviceId: '',
    pcBaseUrl: app.orvoPcBaseUrl,
    workspacePath: app.orvoWorkspacePath,
  };
}

/** As a configuration comes from storage or from a caller's overrides: any text may stand in any field. */
export type RuntimeConfigTexts = { readonly [Field in keyof PersistedRuntimeConfig]: string };

export type RuntimeConfigNormalizer = (config: RuntimeConfigTexts) => PersistedRuntimeConfig;

/** Answers a clean copy whose gaps are filled from the defaults. Throws when an address is none. */
export function createRuntimeConfigNormalizer(defaults: RuntimeConfig): RuntimeConfigNormalizer {
  return (config) => {
    const filled = (field: 'accountBaseUrl' | 'serverBaseUrl' | 'pcBaseUrl' | 'workspacePath') => config[field].trim() || defaults[field];
    return {
      environment: normalizeRuntimeEnvironment(config.environment || defaults.environment),
      accountBaseUrl: normalizeBaseUrl(filled('accountBaseUrl')),
      serverBaseUrl: normalizeBaseUrl(filled('serverBaseUrl')),
      deviceId: config.deviceId.trim(),
      pcBaseUrl: normalizeBaseUrl(filled('pcBaseUrl')),
      workspacePath: filled('workspacePath'),
    };
  };
}

export function persistedRuntimeConfig(config: RuntimeConfig): PersistedRuntimeConfig {
  const saved: { -readonly [Field in keyof RuntimeConfig]: RuntimeConfig[Field] } = { ...config };
  delete saved.lanBaseUrl;
  return saved;
}

/** A copy for another workspace that stays within the same request budget. */
export function withWorkspacePath(config: RuntimeConfig, workspacePath: string): RuntimeConfig {
  const budget = getRequestBudget(config);
  const copy = { ...config, workspacePath };
  return budget === undefined ? copy : bindRequestBudget(copy, budget);
}

interface MirroredState {
  readonly runtimeConfig: RuntimeConfig;
  readonly selectedDeviceId: string | null;
  readonly accessToken: string | null;
  readonly accountAccessToken: string | null;
}

type MirrorFault = 'action_config_cannot_enter_store' | 'selected_device_mirror' | 'account_token_mirror';

/**
 * The store keeps two copies of values that another domain owns. Answers the first rule that a state breaks, or null.
 * A configuration made for one action carries its budget and must never become the store's own.
 */
export function validateRuntimeConfigMirrors(state: MirroredState, isActionConfig: (config: RuntimeConfig) => boolean): MirrorFault | null {
  if (isActionConfig(state.runtimeConfig)) return 'action_config_cannot_enter_store';
  if (state.selectedDeviceId !== null && state.selectedDeviceId !== state.runtimeConfig.deviceId) return 'selected_device_mirror';
  if (state.accessToken !== null && state.accessToken !== state.accountAccessToken) return 'account_token_mirror';
  return null;
}
