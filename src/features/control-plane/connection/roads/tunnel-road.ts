// The road through the cloud: it leads everywhere and is the slowest, so it lets the others go first.
import { fieldsOf, textOr } from '../../../../../lib/json';
import { bindRequestBudget } from '../../../../../lib/request-budget';
import { originOrNothing } from '../../core/base-url';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import type { Road, TunnelRoad } from '../model/judge-road';
import { nearbyCandidate } from '../nearby-candidate';
import type { Rivals, Search } from './race';

/** How long the tunnel, proven already, waits for the network at home. */
const LAN_HEAD_START_MS = 250;
/** The computer or the cloud has refused: this road leads nowhere. Any other failure may only mean that the answer is late. */
const isRefusal = (error: unknown) => error instanceof Error && /^candidate_bootstrap_http_\d+$/.test(error.message);

export function createTunnelRoad({ calls, clock }: Pick<Core, 'calls' | 'clock'>, ask: Ask<'bootstrap'>) {
  return async (search: Search, { lan, channel }: Rivals): Promise<TunnelRoad | null> => {
    const { plan, config, token, budget, signal, take } = search;
    try {
      const direct = Promise.race<Road | null>([channel, lan.then<Road | null>((road) => road ?? channel)]);
      if (plan.directHeadStartMs > 0 && take(await nearbyCandidate(clock, direct, plan.directHeadStartMs, signal)) !== null) return null;
      const place = take(await calls.computer.connectDevice(bindRequestBudget(config, budget), token, budget.signal));
      const bootstrap = take(
        await ask.bootstrap.prove({ kind: 'tunnel', config, token: calls.refresh.newestOf(token) }, budget).catch((error: unknown) => {
          if (isRefusal(error)) throw error;
          return undefined;
        }),
      );
      if (plan.triesLan) take(await nearbyCandidate(clock, lan, LAN_HEAD_START_MS, signal));
      const { path, workspace_path: workspace } = fieldsOf(place);
      return {
        kind: 'tunnel',
        pcBaseUrl: originOrNothing(place.deviceSummary.pcBaseUrl ?? '') || config.pcBaseUrl,
        workspacePath: textOr(fieldsOf(path)['directory'], '') || textOr(workspace, '') || config.workspacePath,
        bootstrap,
      };
    } catch {
      return null;
    }
  };
}
