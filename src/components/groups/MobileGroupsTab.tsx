import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { readGroupLists } from '../../features/friends/groups';
import { useKeptRead } from '../page-work/use-kept-read';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { CreateGroupSheet } from './CreateGroupSheet';
import { GroupChat } from './GroupChat';
import { GroupList } from './GroupList';

/** The user's groups, and the one that is open. Each begins anew when it is opened, so nothing of one can reach another. */
export function MobileGroupsTab() {
  const ask = useOrvoStore((state) => state.askAccount);
  const [open, setOpen] = useState<string | null>(null);
  const [creating, setCreating] = useState(false);
  const lists = useKeptRead('groups', () => readGroupLists(ask), useFocusedForeground() && open === null);
  return (
    <>
      <View style={[styles.list, open !== null && styles.covered]}>
        <GroupList
          lists={lists}
          onOpen={setOpen}
          onCreate={() => {
            setCreating(true);
          }}
        />
      </View>
      {open !== null && (
        <GroupChat
          key={open}
          groupId={open}
          listed={lists.data?.groups.find(({ groupId }) => groupId === open)}
          onBack={() => {
            setOpen(null);
          }}
          onLeft={() => {
            lists.keep(({ data }) => data && { ...data, groups: data.groups.filter(({ groupId }) => groupId !== open) });
            setOpen(null);
          }}
        />
      )}
      {creating && (
        <CreateGroupSheet
          groups={lists.data?.groups}
          onClose={() => {
            setCreating(false);
          }}
          onCreated={(groupId) => {
            setCreating(false);
            void lists.again();
            if (groupId !== '') setOpen(groupId);
          }}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({ list: { flex: 1 }, covered: { display: 'none' } });
