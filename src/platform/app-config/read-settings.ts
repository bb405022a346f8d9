import type { AppConfig } from './port';

const unset: AppConfig = {
  version: '',
  environment: '',
  accountBaseUrl: '',
  serverBaseUrl: '',
  marketBaseUrl: '',
  buildStamp: '',
  orvoPcBaseUrl: '',
  orvoWorkspacePath: '',
  paymentSupportUrl: '',
  websiteUrl: '',
  developmentHost: '',
  linkControl: '',
  linkUrl: '',
};

/** The known settings of objects from outside; the first that has a text for one wins. */
export function readSettings(...sources: readonly unknown[]): AppConfig {
  const settings = { ...unset };
  for (const name of Object.keys(unset)) {
    for (const source of sources) {
      const value: unknown = typeof source === 'object' && source !== null ? Reflect.get(source, name) : undefined;
      if (typeof value !== 'string' || value === '') continue;
      Object.assign(settings, { [name]: value });
      break;
    }
  }
  return settings;
}
