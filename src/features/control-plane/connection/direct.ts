// Finds a road that does not pass through the cloud, for mini apps: they take no other.
//
// Whoever asks names an intent. Up to four tries are made for it, also when the caller waits no longer, until the caller's signal
// says that nobody wants it any more. All intents share one try at a time.
import type { RequestBudget } from '../../../../lib/request-budget';
import { DEFAULT_REQUEST_TIMEOUT_MS } from '../../../../lib/request-budget';
import { createSingleFlight } from '../../../../lib/single-flight';
import { directScopeKey } from '../core/owner-keys';
import { RecoveryReason } from '../core/recovery-reason';
import { retryPause } from '../core/retry-pause';
import { identityOf } from '../core/snapshot-owner';
import type { ConnectionData, RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { MAX_ATTEMPTS } from './model/episode';
import { isHealthy } from './model/how-connected';
import { resolveTransportCapabilities } from './model/transport-capabilities';
import { untilState } from './until-state';

interface Direct {
  /** Answers whether the try under way has found such a road. What later tries find stands in the store. Never fails. */
  prepareDirectTransport(budget: RequestBudget, intentId: string, signal?: AbortSignal): Promise<boolean>;
}

interface Preparation {
  /** Account, computer, network and preference. */
  readonly scope: string;
  readonly intentId: string;
  readonly stop: AbortController;
  attempts: number;
  callers: number;
  running?: Promise<boolean> | undefined;
}

const MAX_PREPARATIONS = 16;

const carriesApps = (state: RuntimeData) => resolveTransportCapabilities(state).appRpcCapable;
const directReady = (state: RuntimeData) => isHealthy(state) && carriesApps(state);

export function createDirect(core: Core, ask: Ask<'link' | 'roads' | 'recovery'>): Direct {
  const { calls, canRecover, clock, domains, onStart, read, resources, submit } = core;
  const { link, recovery, roads } = ask;
  /** The oldest first. */
  const preparations = new Map<string, Preparation>();
  const tries = createSingleFlight<string>({ abortWhenLeft: true });
  /** Only this one shows how it goes. */
  let newest: Preparation | undefined;

  const scopeOfNow = () => directScopeKey(identityOf(read()), read());
  const isWanted = ({ stop, scope }: Preparation) => !stop.signal.aborted && scope === scopeOfNow() && canRecover();
  const publishDirectEpisode = (preparation: Preparation, status: ConnectionData['directPreparationStatus']) =>
    submit([
      domains.connection.preparation(
        status,
        preparation.attempts,
        preparation.intentId,
        () => preparation === newest && isWanted(preparation),
      ),
    ]);
  resources.provide('direct', () => {
    const ended = [...preparations.values()];
    preparations.clear();
    return () => {
      for (const { stop } of ended) stop.abort();
    };
  });
  onStart('direct-transport', () =>
    calls.transports.registerDirectTransportAwaiter(async (ms) => {
      const budget = link.budget(ms);
      await untilState(core, carriesApps, budget.signal);
      budget.dispose();
      return carriesApps(read());
    }),
  );

  /** `since`: what comes of a pause counts from its beginning. */
  const look = async (scope: string, since: number, left: AbortSignal): Promise<void> => {
    const budget = link.budget(since + DEFAULT_REQUEST_TIMEOUT_MS - clock.monotonic(), [left]);
    try {
      await budget.run(async () => {
        await recovery.request(RecoveryReason.AppDirectPreparation, { budget });
        await roads.allTried();
        // Taken, but not yet in step.
        if (read().transportMode !== 'tunnel')
          await untilState(core, (state) => directReady(state) || scope !== scopeOfNow(), budget.signal);
      });
    } finally {
      budget.dispose();
    }
  };

  const attempt = async (preparation: Preparation, since: number): Promise<boolean> => {
    const { scope, stop } = preparation;
    if (!isWanted(preparation) || preparation.attempts >= MAX_ATTEMPTS) return false;
    preparation.attempts++;
    await publishDirectEpisode(preparation, preparation.attempts === 1 ? 'preparing' : 'retrying');
    await tries.join(scope, (left) => look(scope, since, left), stop.signal).catch(() => undefined);
    if (!isWanted(preparation)) return false;
    if (directReady(read())) {
      await publishDirectEpisode(preparation, 'ready');
      return true;
    }
    const isLast = preparation.attempts >= MAX_ATTEMPTS;
    await publishDirectEpisode(preparation, isLast ? 'exhausted' : 'retrying');
    if (!isLast && isWanted(preparation)) {
      const from = clock.monotonic();
      link.scheduleOwned(() => void runDirectEpisode(preparation, from), retryPause(preparation.attempts));
    }
    return false;
  };
  const runDirectEpisode = (preparation: Preparation, since = clock.monotonic()) =>
    (preparation.running ??= attempt(preparation, since).finally(() => {
      preparation.running = undefined;
    }));

  const preparationOf = (intentId: string) => {
    const scope = scopeOfNow();
    const key = JSON.stringify([scope, intentId]);
    const known = preparations.get(key);
    if (known !== undefined) return known;
    recovery.resetEpisode();
    const preparation = { scope, intentId, stop: new AbortController(), attempts: 0, callers: 0 };
    preparations.set(key, preparation);
    for (const [oldest, { stop }] of preparations) {
      if (preparations.size <= MAX_PREPARATIONS) break;
      preparations.delete(oldest);
      stop.abort();
    }
    return preparation;
  };

  return {
    prepareDirectTransport: (budget, intentId, signal) =>
      budget
        .run(async () => {
          if (intentId === '' || signal?.aborted === true || !canRecover()) return false;
          if (directReady(read())) return true;
          if (read().remotePreference === 'tunnel') return false;
          const preparation = preparationOf(intentId);
          newest = preparation;
          preparation.callers++;
          signal?.addEventListener('abort', () => {
            preparation.callers--;
            if (preparation.callers === 0) preparation.stop.abort();
          });
          return runDirectEpisode(preparation);
        })
        .catch(() => false),
  };
}
