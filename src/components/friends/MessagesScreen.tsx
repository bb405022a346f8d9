import { useLocalSearchParams } from 'expo-router';
import { Activity, useState, type ReactNode } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { MobileGroupsTab } from '../groups/MobileGroupsTab';
import { ScanSheet } from '../invites/ScanSheet';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { AddTab } from './AddTab';
import { FriendNotifications } from './FriendNotifications';
import { FriendsTab } from './FriendsTab';
import { HubHead } from './HubHead';
import { MessagesTab } from './MessagesTab';
import { MobileDevicesTab } from './MobileDevicesTab';
import { MyCardSheet } from './MyCardSheet';
import { ProfileCardSheet } from './ProfileCardSheet';
import { SignedOut } from './SignedOut';
import { hubTexts as texts } from './texts';
import { useFriendsBadge } from './use-friends-badge';
import { mobileFriendText } from './words';

const tabs = ['messages', 'groups', 'friends', 'devices', 'notifications', 'add'] as const;
type Tab = (typeof tabs)[number];

const labelOf = (name: Tab) => (name === 'groups' || name === 'devices' ? texts[name] : mobileFriendText(name));
/** What a link may open. */
const linked = (name: unknown) => (['notifications', 'devices', 'groups'] as const).find((tab) => tab === name);

/** Everything between people. Whose rooms these are is part of their key: with another account all of them begin anew. */
export function MessagesScreen() {
  const user = useOrvoStore((state) => state.accountUser?.id);
  return user === undefined ? <SignedOut /> : <Hub key={user} />;
}

function Hub() {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const { tab } = useLocalSearchParams();
  useFriendsBadge();
  const [asked, setAsked] = useState(tab);
  const [chosen, choose] = useState<Tab>(linked(tab) ?? 'messages');
  if (tab !== asked) {
    setAsked(tab);
    choose(linked(tab) ?? chosen);
  }
  const [profile, setProfile] = useState<string | null>(null);
  const [sheet, setSheet] = useState<'my card' | 'scan' | null>(null);
  const showMyCard = () => {
    setSheet('my card');
  };
  const showScan = () => {
    setSheet('scan');
  };
  const closeSheet = () => {
    setSheet(null);
  };
  const rooms: Readonly<Record<Tab, () => ReactNode>> = {
    messages: () => <MessagesTab />,
    groups: () => <MobileGroupsTab />,
    friends: () => (
      <FriendsTab
        onOpenProfile={setProfile}
        onShowMyCard={showMyCard}
        onGoAdd={() => {
          choose('add');
        }}
      />
    ),
    devices: () => <MobileDevicesTab />,
    notifications: () => <FriendNotifications />,
    add: () => <AddTab onShowMyCard={showMyCard} onShowScan={showScan} />,
  };
  return (
    <View style={[styles.page, { paddingTop: top }]}>
      <HubHead tabs={tabs.map((name) => ({ name, label: labelOf(name) }))} chosen={chosen} onChoose={choose} onBack={useSafeBack()} />
      {tabs.map((name) => (
        <Room key={name} isSeen={name === chosen}>
          {rooms[name]()}
        </Room>
      ))}
      {sheet === 'my card' && <MyCardSheet onClose={closeSheet} />}
      {sheet === 'scan' && (
        <ScanSheet
          onClose={closeSheet}
          onResolvedUser={setProfile}
          onInviteClaimed={() => {
            choose('messages');
          }}
        />
      )}
      {profile !== null && (
        <ProfileCardSheet
          key={profile}
          userId={profile}
          onClose={() => {
            setProfile(null);
          }}
        />
      )}
    </View>
  );
}

/** Made when it is first entered. It stays as it was left, and rests while another one is seen. */
function Room({ isSeen, children }: { readonly isSeen: boolean; readonly children: ReactNode }) {
  const [isOpened, setOpened] = useState(isSeen);
  if (isSeen && !isOpened) setOpened(true);
  return isOpened && <Activity mode={isSeen ? 'visible' : 'hidden'}>{children}</Activity>;
}

const useStyles = makeStyles(({ colors }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
}));
