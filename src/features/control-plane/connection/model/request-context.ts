import { persistedRuntimeConfig, type RuntimeConfig } from '../../core/runtime-config';
import type { RuntimeData } from '../../core/state';

type Road = Pick<RuntimeData, 'transportMode' | 'lanTicket' | 'accessToken' | 'runtimeConfig'>;

/**
 * Where calls go now, and the token that opens the door there; empty while there is none. Both come from here alone, so that the
 * account's token never goes through the home network, which anybody in it can read.
 */
export function requestContext({ transportMode, lanTicket, accessToken, runtimeConfig }: Road): {
  readonly config: RuntimeConfig;
  readonly token: string;
} {
  const isHome = transportMode === 'lan-direct' && Boolean(lanTicket) && Boolean(runtimeConfig.lanBaseUrl);
  return isHome
    ? { config: runtimeConfig, token: lanTicket ?? '' }
    : { config: persistedRuntimeConfig(runtimeConfig), token: accessToken ?? '' };
}
