// How the app asks the chosen computer: with the address, the token and the time limit of the moment already in each call.
//
// A read that comes before the phone is connected waits for the token, a write for the road: that is what the user asks for. When
// another account or computer takes over, the calls under way end as cancelled.
import { codedError, isAbort, tellUser } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { bindRequestBudget, DEFAULT_REQUEST_TIMEOUT_MS, type RequestBudget } from '../../../../lib/request-budget';
import { nothingDone, withoutEffectOffline, writeOrFind, type Find } from '../../../../lib/write-or-find';
import { pcEntryMeter } from '../account/model/pc-entry-meter';
import { requestContext } from '../connection/model/request-context';
import { RecoveryReason } from '../core/recovery-reason';
import { persistedRuntimeConfig, withWorkspacePath, type RuntimeConfig } from '../core/runtime-config';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { LanTransportLostError } from './model/request-errors';
import type { PcRuntimeClient } from './pc-runtime-client';
import { QuestionBudget } from './question-budget';
import type { ComputerWrite } from './writes';

/** The client's methods without their first two arguments, except the one that answers an address for others to send to. */
export type ComputerCalls = {
  readonly [Name in Exclude<keyof PcRuntimeClient, 'assetUploadChunkBinaryUrl'>]: PcRuntimeClient[Name] extends (
    config: RuntimeConfig,
    token: string,
    ...args: infer Args
  ) => infer Reply
    ? (...args: Args) => Reply
    : never;
};

/** `at`: the same calls, made in a workspace of the computer that is not the chosen one; an empty path names none. */
type Question<Reply, Calls = ComputerCalls> = (calls: Calls, at: (workspace: string) => Calls) => Promise<Reply>;
/** Those that change nothing there. */
export type ReadingCalls = Omit<ComputerCalls, ComputerWrite>;

/** Milliseconds, or the budget of the work that the question belongs to. A call that names a longer time of its own gets that. */
type TimeLimit = number | RequestBudget;

export interface Computer {
  /** Goes out once more, within the same time, when the local network is lost on the way. */
  read<Reply>(question: Question<Reply, ReadingCalls>, limit?: TimeLimit): Promise<Reply>;
  /** Leaves the phone once, whatever happens. Without an answer `find` looks whether it was done: see `lib/write-or-find.ts`. */
  write<Reply>(question: Question<Reply>, find: Find<Reply>, limit?: TimeLimit): Promise<Reply>;
  /** The same for callers that find out by themselves whether it was done, as prompts do: each failure is passed on as it is. */
  send<Reply>(question: Question<Reply>, limit?: TimeLimit): Promise<Reply>;
  /**
   * For what may not go in the clear through any network: over the data channel, or by https, where the cloud passes it on. It goes out
   * once, and fails at once ("pc_bridge_offline") while the phone is not connected. The question gets the id of the account.
   */
  sealed<Reply>(question: (calls: ReadingCalls, accountId: string) => Promise<Reply>, limit?: TimeLimit): Promise<Reply>;
  sealedWrite<Reply>(question: (calls: ComputerCalls) => Promise<Reply>, find: Find<Reply>, limit?: TimeLimit): Promise<Reply>;
}

export function createComputer({ read, subscribe, calls, clock, signal }: Core, ask: Ask<'link' | 'lan' | 'reach', 'recovery'>): Computer {
  /** The client as the connection stands now. */
  const callsWithin = (budget: RequestBudget, workspace = ''): ComputerCalls => {
    const { config, token } = requestContext(read());
    const own = bindRequestBudget(config, budget);
    return callsOf(calls.computer, workspace === '' ? own : withWorkspacePath(own, workspace), token);
  };

  /** The guard and the time of one question. */
  const begin = (limit: TimeLimit) => {
    const owner = ask.link.signal();
    const job = startJob(() => ask.link.signal() === owner, 'connection_owner_changed');
    return { job, budget: typeof limit === 'number' ? new QuestionBudget(clock, limit, [owner, signal]) : limit.child([owner]) };
  };

  /** An attempt to connect shows the token as it begins: nobody waits for the road itself. */
  const awaitToken = (question: RequestBudget) =>
    new Promise<void>((resolve) => {
      const budget = question.child([], DEFAULT_REQUEST_TIMEOUT_MS);
      const settle = () => {
        unsubscribe();
        budget.signal.removeEventListener('abort', settle);
        budget.dispose();
        resolve();
      };
      const unsubscribe = subscribe(({ accessToken, connectionState }, previous) => {
        if (accessToken !== null || (connectionState === 'error' && previous.connectionState !== 'error')) settle();
      });
      budget.signal.addEventListener('abort', settle);
      ask.later.recovery.request(RecoveryReason.ConnectDevice, { budget });
    });

  /** Whether the call failed because the local network no longer carries it, and another road does. */
  const isRoadLost = async (error: unknown, wasLan: boolean) => {
    if (error instanceof LanTransportLostError && !error.isSilent) return true;
    const isSilent = error instanceof LanTransportLostError || (wasLan && error instanceof TypeError);
    return isSilent && ask.lan.dropToTunnel('LAN 请求网络错误');
  };

  const call = async <Reply>(question: Question<Reply>, limit: TimeLimit, isRepeatable: boolean): Promise<Reply> => {
    const { runtimeConfig } = read();
    if (runtimeConfig.serverBaseUrl === '' || runtimeConfig.deviceId === '') throw tellUser('请先登录 Orvo 账号并选择一台在线 PC');
    const { job, budget } = begin(limit);
    const progress = { isOut: false };
    const attempt = async () => {
      progress.isOut = read().networkType !== 'none';
      return job.take(await budget.run(() => question(callsWithin(budget), (workspace) => callsWithin(budget, workspace))));
    };
    try {
      if (!isRepeatable) job.take(await ask.reach.computer(budget.signal));
      if (read().accessToken === null) {
        job.take(await awaitToken(budget));
        if (isAbort(budget.error)) throw budget.error;
        if (read().accessToken === null) throw tellUser('尚未连接到 PC 运行时');
      }
      pcEntryMeter.hit('authorization');
      const wasLan = read().transportMode === 'lan-direct';
      try {
        return await attempt();
      } catch (error) {
        const failure = job.caught(error);
        // A write that may have arrived does not go out again, but the user's next try takes the other road.
        const isLost = job.take(await isRoadLost(failure, wasLan));
        const hasLeft = !(failure instanceof LanTransportLostError);
        if ((!isRepeatable && hasLeft) || !isLost || requestContext(read()).token === '') throw failure;
        return await attempt();
      }
    } catch (error) {
      throw progress.isOut ? error : nothingDone(error);
    } finally {
      budget.dispose();
    }
  };
  const send: Computer['send'] = (question, limit = DEFAULT_REQUEST_TIMEOUT_MS) => call(question, limit, false);
  const sealed = async <Reply>(
    question: (calls: ComputerCalls, accountId: string) => Promise<Reply>,
    limit: TimeLimit = DEFAULT_REQUEST_TIMEOUT_MS,
  ) => {
    const { connectionState, accessToken, accountUser, runtimeConfig, networkType } = read();
    if (connectionState !== 'connected' || !accessToken || !accountUser?.id) throw nothingDone(codedError('pc_bridge_offline'));
    const { job, budget } = begin(limit);
    const config = bindRequestBudget(persistedRuntimeConfig(runtimeConfig), budget);
    const exchange = () => budget.run(() => question(callsOf(calls.sealedComputer, config, accessToken), accountUser.id));
    try {
      return job.take(await withoutEffectOffline(networkType === 'none', exchange));
    } catch (error) {
      throw job.caught(error);
    } finally {
      budget.dispose();
    }
  };

  return {
    read: (question, limit = DEFAULT_REQUEST_TIMEOUT_MS) => call(question, limit, true),
    write: (question, find, limit) => writeOrFind({ write: () => send(question, limit), find }),
    send,
    sealed,
    sealedWrite: (question, find, limit) => writeOrFind({ write: () => sealed(question, limit), find }),
  };
}

/** The client's methods with configuration and token already in them. */
function callsOf(client: PcRuntimeClient, config: RuntimeConfig, token: string): ComputerCalls {
  const methods = client as unknown as Readonly<Record<string, (...args: readonly unknown[]) => unknown>>;
  const addressed =
    (name: string) =>
    (...args: readonly unknown[]) =>
      methods[name]?.(config, token, ...args);
  return new Proxy({}, { get: (_, name: string) => addressed(name) }) as ComputerCalls;
}
