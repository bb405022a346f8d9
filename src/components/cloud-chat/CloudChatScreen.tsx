import { Stack, useIsFocused } from 'expo-router';
import { useState } from 'react';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { TitledPage } from '../shell/TitledPage';
import { Text } from '../ui/Text';
import { createCloudChatVisit } from './cloud-chat-visit';
import { CloudChat } from './CloudChat';

/** A plain chat with the cloud, for people whose computer is not there yet. */
export function CloudChatScreen() {
  const { hasCloudChat } = useCore();
  const back = useSafeBack();
  const owner = useOrvoStore((state) => snapshotOwnerFromState(state, 'cloud'));
  const { title, unavailable } = deviceCopy().cloudChat;
  return (
    <>
      <Stack.Screen options={{ headerShown: false }} />
      {hasCloudChat && owner !== null ? (
        <OwnChats key={owner} owner={owner} onBack={back} />
      ) : (
        <TitledPage title={title} onBack={back}>
          <Text tone="quiet">{unavailable}</Text>
        </TitledPage>
      )}
    </>
  );
}

function OwnChats({ owner, onBack }: { readonly owner: string; readonly onBack: () => void }) {
  const { store, drafts } = useCore();
  const [visit] = useState(() => createCloudChatVisit({ chats: store.getState(), drafts, owner }));
  return <CloudChat visit={visit} isSeen={useIsFocused()} onBack={onBack} />;
}
