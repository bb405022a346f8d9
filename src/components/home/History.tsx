import { router } from 'expo-router';
import { useEffect } from 'react';
import { Modal } from 'react-native';
import { useApp } from '../shell/app-core';
import { shellTexts } from '../shell/texts';
import { ListRow } from '../ui/ListRow';
import { Sheet } from '../ui/Sheet';

interface HistoryProps {
  readonly visible: boolean;
  readonly onClose: () => void;
}

/** Holds the place of the history drawer: every session in one plain list, and the way to the profile. */
export function History({ visible, onClose }: HistoryProps) {
  return (
    <Modal transparent visible={visible} animationType="fade" onRequestClose={onClose}>
      <Sheet title={shellTexts.tabs.home} dismiss={{ label: shellTexts.back, onPress: onClose }}>
        <Sessions onClose={onClose} />
      </Sheet>
    </Modal>
  );
}

function Sessions({ onClose }: Pick<HistoryProps, 'onClose'>) {
  const conversations = useApp((state) => state.conversations);
  const isConnected = useApp((state) => state.connectionState === 'connected');
  const refresh = useApp((state) => state.refreshConversations);
  useEffect(() => {
    if (isConnected) void refresh({ respectTtl: true });
  }, [isConnected, refresh]);
  const open = (path: '/profile' | `/conversation/${string}`) => {
    onClose();
    router.push(path);
  };
  return (
    <>
      <ListRow
        icon="users"
        title={shellTexts.tabs.profile}
        first
        onPress={() => {
          open('/profile');
        }}
      />
      {conversations.slice(0, 50).map(({ id, title, preview, workspaceName, status }) => (
        <ListRow
          key={id}
          icon="file-text"
          title={title}
          subtitle={[workspaceName, status, preview].join(' · ')}
          onPress={() => {
            open(`/conversation/${id}`);
          }}
        />
      ))}
    </>
  );
}
