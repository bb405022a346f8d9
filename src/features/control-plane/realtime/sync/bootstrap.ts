// The computer's table of contents: the version of everything that the phone keeps, and a cut through its events.
import { codedError } from '../../../../../lib/coded-error';
import { present } from '../../../../../lib/json';
import type { RequestBudget } from '../../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { MobileBootstrapQuery } from '../../../../../shared/agent-contract/operation-paths';
import { buildOperation } from '../../../../../shared/agent-contract/operations';
import type { DataChannelTransport } from '../../clients/engine-transports';
import type { PersistedRuntimeConfig } from '../../core/runtime-config';
import type { Core, Reading } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { isTooOld, requireAnswer } from '../model/bootstrap-answer';
import type { WindowRequest } from '../model/sync-cache/cache-window-key';

/** A road to the computer that nothing uses yet. */
type UnprovenRoad =
  | { readonly kind: 'tunnel'; readonly config: PersistedRuntimeConfig; readonly token: string }
  | { readonly kind: 'channel'; readonly transport: DataChannelTransport };

interface Bootstrap {
  /** Null when the computer is too old to have one. Without `force` the last one will do, while it holds. */
  freshMobileBootstrap(options?: { readonly force?: boolean; readonly budget?: RequestBudget }): Promise<MobileBootstrap | null>;
  /**
   * The same over a road that is still to prove itself, whatever road is in use. When the computer refuses, it fails with
   * "candidate_bootstrap_http_" and the status.
   */
  prove(road: UnprovenRoad, budget: RequestBudget): Promise<MobileBootstrap | null>;
  /** Settles when none is on its way. What the computer tells while one is need not be part of it. */
  settled(): Promise<unknown>;
  /** Whether this one still holds; if so, it is the one from now on. */
  publishBootstrapDisplay(bootstrap: MobileBootstrap): boolean;
  /** What the order of workspaces was before a bootstrap was asked for. */
  workspacesBefore(bootstrap: MobileBootstrap): number | undefined;
  /** Whether the chosen computer can tell the history of its work, as far as it has said. */
  keepsWorkHistory(): boolean;
}

/** What was asked, and for whom. */
interface Question {
  readonly query: MobileBootstrapQuery;
  readonly reading: Reading;
  readonly window: WindowRequest | undefined;
  readonly workspaces: number;
}

const refuse = (status: number): never => {
  throw codedError(`candidate_bootstrap_http_${status}`);
};

/** The computer answers for no more sessions at once. */
const MOST_TRACKED = 128;

export function createBootstrap(core: Core, ask: Ask<'computer', 'catalog'>): Bootstrap {
  const { calls, computerNow, domains, reading, read: state, cacheOwner, deps } = core;
  const questions = new WeakMap<MobileBootstrap, Question>();
  let held: MobileBootstrap | null = null;
  /** The computer that has none. */
  let tooOld: string | null = null;
  /** The computer that keeps a history of its work. */
  let historian: string | null = null;
  let running: { readonly question: Question; readonly answer: Promise<MobileBootstrap | null> } | undefined;

  const windowNow = () => {
    const { activeSessionId } = state();
    return activeSessionId === null ? undefined : domains.sessions.primaryWindowRequest(activeSessionId);
  };

  const captureBootstrapRead = (): Question => {
    const { activeSessionId, pendingQuestionsByConversation, pendingPermissionsByConversation } = state();
    const waiting = [pendingQuestionsByConversation, pendingPermissionsByConversation].flatMap((requests) =>
      Object.keys(requests).filter((id) => requests[id]?.length),
    );
    const tracked = new Set([...(activeSessionId === null ? [] : [activeSessionId]), ...domains.sessions.listProjectionIds(), ...waiting]);
    const cursor = domains.mobileSync.cursor();
    const window = windowNow();
    const query: MobileBootstrapQuery = {
      ...present({ activeSessionId: activeSessionId ?? undefined, limit: window?.limit, anchor: window?.anchor }),
      trackedIds: [...tracked].slice(0, MOST_TRACKED).sort(),
      ...(cursor?.boot ? { sinceBoot: cursor.boot, sinceSeq: cursor.seq } : {}),
    };
    return { query, reading: reading(), window, workspaces: domains.workspace.revision() };
  };

  const isOfNow = (bootstrap: MobileBootstrap): boolean => {
    const asked = questions.get(bootstrap);
    if (asked === undefined || !asked.reading.isCurrent() || asked.window !== windowNow()) return false;
    const { readCut } = bootstrap.sync;
    const events = domains.mobileSync.cursor()?.consumer.status();
    if (events === undefined || events.boot === null) return true;
    return readCut.boot === events.boot && readCut.seq >= Math.max(events.committedCursor, events.advertisedHead);
  };

  const publishBootstrapDisplay = (bootstrap: MobileBootstrap) => {
    // It has just come: whatever the phone's clock says, it has not run out.
    if (!isOfNow(bootstrap)) return false;
    if (held !== bootstrap) ask.later.catalog.primeBootstrap(bootstrap);
    held = bootstrap;
    return true;
  };

  const askFor = async (asked: Question, get: (query: MobileBootstrapQuery) => Promise<MobileBootstrap>) => {
    deps.diagnostics.telemetry.noteLinkBootstrap();
    try {
      const bootstrap = asked.reading.take(await get(asked.query));
      requireAnswer(bootstrap, asked.query);
      questions.set(bootstrap, asked);
      tooOld = null;
      historian = bootstrap.workHistoryProfile === undefined ? null : cacheOwner();
      publishBootstrapDisplay(bootstrap);
      return bootstrap;
    } catch (error) {
      if (!isTooOld(asked.reading.caught(error))) throw error;
      tooOld = cacheOwner();
      // An older program may have taken the place of a newer one.
      historian = null;
      held = null;
      return null;
    }
  };

  const overTunnel = async ({ config, token }: Extract<UnprovenRoad, { kind: 'tunnel' }>, path: string, budget: RequestBudget) => {
    const url = `${config.serverBaseUrl}/api/v1/mobile/devices/${encodeURIComponent(config.deviceId)}${path}`;
    const { status, text } = await calls.cloud.cloudTransportFetch(url, token, {}, budget.remaining(), budget);
    return status === 200 ? text : refuse(status);
  };

  const overChannel = async ({ transport }: Extract<UnprovenRoad, { kind: 'channel' }>, target: string, budget: RequestBudget) => {
    const [path = '', query = ''] = target.split('?');
    const get = (request: { readonly path: string; readonly query?: string }) =>
      budget.run(() => transport.request({ method: 'GET', ...request, timeoutMs: budget.remaining(), signal: budget.signal }));
    const { status, bodyText } = await get({ path, query });
    // Nothing else tells a computer that knows no bootstrap from a channel that leads nowhere.
    if (status === 404 && (await get({ path: '/agent/health' })).status === 200) throw codedError('mobile_sync_unsupported');
    return status === 200 ? bodyText : refuse(status);
  };

  return {
    async freshMobileBootstrap({ force = false, budget } = {}) {
      if (cacheOwner() === null) return null;
      const isGood = held !== null && held.sync.readCut.expiresAt > computerNow() && isOfNow(held);
      if (!force && (isGood || tooOld === cacheOwner())) return held;
      // One that is on its way is as good as a new one.
      if (running?.question.reading.isCurrent() === true && running.question.window === windowNow()) {
        const { answer } = running;
        return budget === undefined ? answer : budget.run(() => answer);
      }
      const asked = captureBootstrapRead();
      const answer = askFor(asked, (query) => ask.computer.read((calls) => calls.readMobileBootstrap(query), budget)).finally(() => {
        if (running === own) running = undefined;
      });
      const own = { question: asked, answer };
      running = own;
      return answer;
    },
    prove(road, budget) {
      return askFor(captureBootstrapRead(), async (query) => {
        const { encodedPath, decode } = buildOperation('pcRuntimeClient.readMobileBootstrap', query);
        return decode(
          JSON.parse(await (road.kind === 'tunnel' ? overTunnel(road, encodedPath, budget) : overChannel(road, encodedPath, budget))),
        );
      });
    },
    settled: () => Promise.allSettled([running?.answer]),
    publishBootstrapDisplay,
    workspacesBefore: (bootstrap) => questions.get(bootstrap)?.workspaces,
    keepsWorkHistory: () => historian !== null && historian === cacheOwner(),
  };
}
