import { useState } from 'react';
import { CloudChat } from '../../src/components/cloud-chat/CloudChat';
import { createCloudChatVisit } from '../../src/components/cloud-chat/cloud-chat-visit';
import { createCloudChats } from '../../src/features/control-plane/cloud-chat/cloud-chats';
import type { Core } from '../../src/features/control-plane/runtime/core';
import { createCloudSessionStorages } from '../../src/features/control-plane/storage/cloud-session-storage';
import { clock } from '../../src/platform/clock';
import { createMemoryCloud } from '../memory-cloud';
import { drafts } from './Composer';

const kept = new Map<string, string>();
const store = {
  read: (key: string) => Promise.resolve(kept.get(key) ?? null),
  write: (key: string, text: string) => Promise.resolve(void kept.set(key, text)),
};
const cloud = createMemoryCloud();
cloud.trouble.during = () => new Promise((resolve) => setTimeout(resolve, 500));

const state = {
  accountUser: { id: '7' },
  accountAccessToken: 'token',
  runtimeConfig: { environment: 'test', accountBaseUrl: 'https://account.example' },
};
/** What the chats need of the core. */
const core = {
  read: () => state,
  authentication: { read: () => 1 },
  signal: new AbortController().signal,
  deps: {
    cloudChat: cloud.client,
    storage: { cloudSessionStorage: createCloudSessionStorages(store as never) },
    platform: { clock, random: Math.random },
  },
} as unknown as Core;

/** A button leaves the page and comes back to it. */
export function CloudChatSample() {
  const [visit] = useState(() => createCloudChatVisit({ chats: createCloudChats(core), drafts, owner: 'cloud chat' }));
  const [isSeen, setSeen] = useState(true);
  return (
    <CloudChat
      visit={visit}
      isSeen={isSeen}
      onBack={() => {
        setSeen((now) => !now);
      }}
    />
  );
}
