import { Stack, useLocalSearchParams } from 'expo-router';
import { useEffect } from 'react';
import { FlatList } from 'react-native';
import { RowView } from '../conversation-rows/RowView';
import { useApp } from '../shell/app-core';
import { TitledPage } from '../shell/TitledPage';
import { useSafeBack } from '../shell/use-safe-back';
import { ListRow } from '../ui/ListRow';

/** Holds the place of the real conversation: its rows, and nothing to write in. */
export function PlainConversation() {
  const { id } = useLocalSearchParams<{ id: string }>();
  const title = useApp(({ conversations }) => conversations.find((row) => row.id === id)?.title ?? '');
  const rows = useApp((state) => state.activeSessionRows);
  const isConnected = useApp((state) => state.connectionState === 'connected');
  const isLoading = useApp(({ loadingOlderBySession }) => loadingOlderBySession[id] === true);
  const open = useApp((state) => state.setActiveSession);
  const refresh = useApp((state) => state.refreshConversation);
  const loadOlder = useApp((state) => state.loadOlderMessages);
  useEffect(() => {
    void open(id);
    return () => void open(null);
  }, [id, open]);
  useEffect(() => {
    if (isConnected) void refresh(id);
  }, [id, isConnected, refresh]);
  return (
    <TitledPage title={title} onBack={useSafeBack()}>
      <Stack.Screen options={{ headerShown: false }} />
      <ListRow icon="file-text" title="加载更早消息" disabled={isLoading} first onPress={() => void loadOlder(id)} />
      <FlatList data={rows} keyExtractor={(row) => row.id} renderItem={({ item }) => <RowView row={item} />} />
    </TitledPage>
  );
}
