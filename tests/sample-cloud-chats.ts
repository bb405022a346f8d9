import { createSeededRandom } from '../lib/random';
import type { CloudChatClient } from '../src/features/control-plane/cloud-chat/client';
import { createCloudPromptActions } from '../src/features/control-plane/cloud-chat/cloud-chats';
import type { Core } from '../src/features/control-plane/runtime/core';
import { createCloudSessionStorages } from '../src/features/control-plane/storage/cloud-session-storage';
import { clock } from '../src/platform/clock';

/** The chats of somebody who is signed in, with only as much of a core as they need. */
export function createSampleCloudChats(client: CloudChatClient, environment = 'test') {
  const kept = new Map<string, string>();
  const store = {
    read: (key: string) => Promise.resolve(kept.get(key) ?? null),
    write: (key: string, text: string) => Promise.resolve(void kept.set(key, text)),
  } as Parameters<typeof createCloudSessionStorages>[0];
  const state = {
    accountUser: { id: '7' },
    accountAccessToken: 'token',
    runtimeConfig: { environment, accountBaseUrl: 'https://account.example' },
  };
  const core = {
    read: () => state,
    authentication: { read: () => 1 },
    signal: new AbortController().signal,
    deps: {
      cloudChat: client,
      storage: { cloudSessionStorage: createCloudSessionStorages(store) },
      platform: { clock, random: createSeededRandom(1) },
    },
  };
  return createCloudPromptActions(core as unknown as Core);
}
