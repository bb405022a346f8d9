// The local network as a road to the computer: what happens when it stops answering.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

export interface Lan {
  /** The tunnel takes over at once; answers whether it has. `why` stands in the connection's history. */
  dropToTunnel(why: string): Promise<boolean>;
}

export function createLan({ domains, read, submit, reading, log }: Core, ask: Ask<never, 'catchUp'>): Lan {
  return {
    async dropToTunnel(why) {
      const { transportMode, runtimeConfig, accountAccessToken } = read();
      if (transportMode === 'tunnel') return true;
      const { isCurrent } = reading();
      const isSame = () => isCurrent() && read().runtimeConfig === runtimeConfig;
      const { status } = await submit([domains.connection.dropLan(isSame)], { givesUp: 'road' });
      const now = read();
      if (status !== 'committed' || !isCurrent() || now.transportMode !== 'tunnel' || now.accountAccessToken !== accountAccessToken)
        return false;
      log('mode', `回落 Orvo 邮局：${why}`);
      ask.later.catchUp.start();
      return true;
    },
  };
}
