// Stands in until the services that bring the app in step are there: opens the line of events and reads nothing else.
import type { CatchUp } from '../realtime/catch-up';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

export const createFirstCatchUp = ({ domains, eventScope, submit }: Core, ask: Ask<'ledger' | 'stream'>): CatchUp => ({
  async start({ budget } = {}) {
    if (ask.stream.isHealthy()) return;
    if (ask.ledger.cursor()?.scope !== eventScope()) ask.ledger.begin();
    await ask.stream.open(budget);
    await submit([domains.mobileSync.publishStatus('ready')]);
  },
  mend: () => Promise.resolve(),
});
