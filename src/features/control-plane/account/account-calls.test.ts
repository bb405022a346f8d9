import { describe, expect, it } from 'vitest';
import { connectedSeed, openCore } from '../../../../tests/core';
import { createMemoryHttp, type MemoryReply } from '../../../platform/http/memory';
import type { RuntimeData } from '../core/state';
import { createAccountCalls, type SignedInCalls } from './account-calls';

function open(seed: Partial<RuntimeData> = {}, answer: () => MemoryReply | Promise<MemoryReply> = () => ({ body: '{}' })) {
  const sent: string[] = [];
  const http = createMemoryHttp(({ method, url, headers }) => {
    sent.push(`${method} ${url} ${headers?.['Authorization'] ?? ''}`);
    return answer();
  });
  const { core } = openCore({ seed: { ...connectedSeed, ...seed }, surroundings: { http } });
  return { core, sent, ...createAccountCalls(core) };
}

const follow = (calls: SignedInCalls) => calls.followUser('9');

describe('a question to the account service', () => {
  it('goes out for whoever is signed in, and keeps what a refusal says', async () => {
    const refusal = { status: 409, body: '{"error":"already_friends"}' };
    const { write, sent } = open({}, () => refusal);
    await expect(write(follow, undefined)).rejects.toMatchObject({ status: 409, code: 'already_friends' });
    expect(sent).toEqual(['POST https://account.test/api/v1/user/follow Bearer account-token']);
    for (const nobody of [{ accountUser: null }, { accountAccessToken: null, accessToken: null }]) {
      const signedOut = open(nobody);
      await expect(signedOut.write(follow, undefined)).rejects.toMatchObject({ code: 'not_logged_in' });
      expect(signedOut.sent).toEqual([]);
    }
  });

  it.each<[string, MemoryReply]>([
    ['an answer', { body: '{"items":[]}' }],
    ['a refusal', { status: 403 }],
  ])('is cancelled when another login takes over before %s is there', async (_, reply) => {
    let arrive: (reply: MemoryReply) => void = () => undefined;
    const { write, core } = open({}, () => new Promise((resolve) => (arrive = resolve)));
    const asked = write(follow, undefined);
    core.authentication.bump();
    await Promise.resolve();
    arrive(reply);
    await expect(asked).rejects.toMatchObject({ name: 'AbortError' });
  });
});
