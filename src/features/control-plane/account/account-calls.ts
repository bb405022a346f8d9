// Asks the account service for whoever is signed in. Nothing that was asked under one login is answered under another.
import { codedError } from '../../../../lib/coded-error';
import { nothingDone, withoutEffectOffline, writeOrFind, type Find } from '../../../../lib/write-or-find';
import type { AccountClient, OpenToAll } from '../clients/account-client';
import type { AccountWrite } from '../clients/writes';
import type { Core } from '../runtime/core';
import { startOwnerJob } from './owner-job';

/** The client's methods without their first two arguments, address and token. */
export type SignedInCalls = {
  readonly [Name in Exclude<keyof AccountClient, OpenToAll>]: AccountClient[Name] extends (
    baseUrl: string,
    token: string,
    ...args: infer Args
  ) => infer Reply
    ? (...args: Args) => Reply
    : never;
};

type ReadingCalls = Omit<SignedInCalls, AccountWrite>;

/** Both fail with "not_logged_in" when there is nobody to ask for. */
export interface AccountCalls {
  ask<Reply>(question: (calls: ReadingCalls) => Promise<Reply>): Promise<Reply>;
  /** Without an answer `find` looks whether it was done: see `lib/write-or-find.ts`. */
  write<Reply>(question: (calls: SignedInCalls) => Promise<Reply>, find: Find<Reply>): Promise<Reply>;
}

export function createAccountCalls(core: Core): AccountCalls {
  const { calls, read } = core;
  const signedInCalls = (baseUrl: string, token: string): SignedInCalls => {
    const client = calls.account as unknown as Readonly<Record<string, (...args: readonly unknown[]) => unknown>>;
    const addressed =
      (name: string) =>
      (...args: readonly unknown[]) =>
        client[name]?.(baseUrl, token, ...args);
    return new Proxy({}, { get: (_, name: string) => addressed(name) }) as SignedInCalls;
  };

  const ask = async <Reply>(question: (calls: SignedInCalls) => Promise<Reply>): Promise<Reply> => {
    const job = startOwnerJob(core);
    const { accountAccessToken, runtimeConfig, networkType } = read();
    if (job === null || !accountAccessToken) throw nothingDone(codedError('not_logged_in'));
    return withoutEffectOffline(networkType === 'none', async () => {
      try {
        return job.take(await question(signedInCalls(runtimeConfig.accountBaseUrl, accountAccessToken)));
      } catch (error) {
        throw job.caught(error);
      }
    });
  };
  return { ask, write: (question, find) => writeOrFind({ write: () => ask(question), find }) };
}
