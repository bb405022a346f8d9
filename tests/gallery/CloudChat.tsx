/*
 * Shows the cloud chat over sample chats held in memory, with the drafts that the composer sample
 * has created. Cloud, chats and drafts belong to the module, while the visit belongs to the
 * mounted component.
 */
import { useState } from 'react';
import { createCloudChatVisit } from '../../src/components/cloud-chat/cloud-chat-visit';
import { CloudChat } from '../../src/components/cloud-chat/CloudChat';
import { createMemoryCloud } from '../memory-cloud';
import { createSampleCloudChats } from '../sample-cloud-chats';
import { drafts } from './Composer';

const cloud = createMemoryCloud();
// Each call gives a new promise that settles after half a second, which leaves time to see the
// state of waiting.
cloud.trouble.during = () => new Promise((resolve) => setTimeout(resolve, 500));
const chats = createSampleCloudChats(cloud.client);

/** The way back leaves the page and comes back to it. */
export function CloudChatSample() {
  // Built in the initialiser, so that the same visit outlives each change of `isSeen`.
  const [visit] = useState(() => createCloudChatVisit({ chats, drafts, owner: 'cloud chat' }));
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
