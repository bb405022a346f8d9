import type { ConnectionData } from '../../core/state';

/** The token that the present road to the computer takes; empty while there is none. */
export const readEffectiveToken = ({
  transportMode,
  lanTicket,
  accessToken,
}: Pick<ConnectionData, 'transportMode' | 'lanTicket' | 'accessToken'>): string =>
  (transportMode === 'lan-direct' ? lanTicket : null) || (accessToken ?? '');
