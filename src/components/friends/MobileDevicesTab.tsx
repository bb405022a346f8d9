import { ScrollView, View } from 'react-native';
import { fieldsOf } from '../../../lib/json';
import { deviceKey } from '../../features/friends/model/conversation-key';
import { personName } from '../../features/friends/model/person-name';
import {
  readFriendsComputers,
  readOwnComputers,
  readRegisteredComputers,
  type FriendsComputers,
  type OwnComputer,
} from '../../features/friends/read-computers';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useKeptRead } from '../page-work/use-kept-read';
import { useReach } from '../page-work/use-reach';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { Icon } from '../ui/Icon';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { ComputerTile } from './ComputerTile';
import { ListNote } from './ListNote';
import { useTabStyles } from './tab-styles';
import { deviceTexts as texts, dotColors } from './texts';
import { useOpenConversation } from './use-open-conversation';
import { friendsErrorMessage, mobileFriendText } from './words';

/** Computers whose assistants one can talk to: one's own, and those that friends have opened. */
export function MobileDevicesTab() {
  const tab = useTabStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const me = useOrvoStore((state) => state.accountUser?.id ?? '');
  const openConversation = useOpenConversation();
  const { hasComputer, isConnected, own, shared, computers, groups } = useComputers();
  const isLoading = own.loading || shared.loading;
  const failure = own.error ?? (isConnected ? shared.error : null);
  return (
    <ScrollView style={tab.scroll} contentContainerStyle={tab.content}>
      {!isConnected && (
        <View style={[tab.panel, styles.notice]}>
          <Icon name="wifi-off" size={18} color={colors.text2} />
          <Text variant="line" tone="quiet" style={styles.words}>
            {hasComputer ? texts.lacksService : texts.away}
          </Text>
        </View>
      )}
      <View style={styles.section}>
        <View style={styles.head}>
          <Text variant="label" tone="faint" role="heading" style={styles.words}>
            {texts.own(computers?.length)}
          </Text>
          {isLoading ? (
            <View style={styles.refresh}>
              <Spinner />
            </View>
          ) : (
            <IconButton
              icon="refresh"
              label={mobileFriendText('refresh')}
              color={colors.text2}
              onPress={() => {
                void own.again();
                if (isConnected) void shared.again();
              }}
              style={styles.refresh}
            />
          )}
        </View>
        {failure !== null && <ListNote kind="trouble" text={friendsErrorMessage(failure, texts.failed)} />}
        {own.loading && computers === null && <ListNote kind="waiting" />}
        {computers?.map((computer) => (
          <ComputerRow
            key={computer.deviceId}
            dot={!isConnected ? colors.text3 : computer.local ? dotColors.on : dotColors.away}
            title={personName(computer.name) + (computer.local && isConnected ? texts.local : '')}
            subtitle={isConnected ? subtitleOf(computer) : texts.registered}
            {...(isConnected && {
              onPress: () => {
                const { deviceId, name } = computer;
                openConversation({ peerId: me, conversation: deviceKey(me, deviceId), deviceName: name });
              },
            })}
          />
        ))}
      </View>
      {/* Nothing is pushed away by what is read later. */}
      {(computers !== null || !own.loading) && (
        <View style={styles.section}>
          <View style={styles.head}>
            <Text variant="label" tone="faint" role="heading">
              {texts.shared(isConnected ? groups?.reduce((count, { devices }) => count + devices.length, 0) : undefined)}
            </Text>
          </View>
          {groups?.length === 0 && (!isConnected || shared.error === null) && (
            <Text tone="quiet">{isConnected ? texts.noneShared : texts.sharedAway}</Text>
          )}
          {groups?.map((group) => (
            <Group key={group.userId} group={group} />
          ))}
        </View>
      )}
    </ScrollView>
  );
}

/** While the computer is away its owner's are known by the account service; what was read before stays until then. */
function useComputers() {
  const isSeen = useFocusedForeground();
  const reach = useReach();
  const hasComputer = reach !== 'away';
  const friendCommand = useOrvoStore((state) => state.friendCommand);
  const bridgeCommand = useOrvoStore((state) => state.bridgeCommand);
  const askBridge = useOrvoStore((state) => state.askBridge);
  const present = useKeptRead('own computers', () => readOwnComputers(askBridge, clock.wall()), isSeen && reach === 'near');
  // An old one has no service for friends: for them it is as if it were away.
  const isConnected = hasComputer && fieldsOf(present.error)['status'] !== 404;
  const registered = useKeptRead('registered computers', () => readRegisteredComputers(friendCommand), isSeen && !isConnected);
  const shared = useKeptRead<readonly FriendsComputers[]>(
    'shared computers',
    (_signal, shown) => readFriendsComputers(bridgeCommand, clock.wall(), shown ?? []),
    isSeen && isConnected && reach === 'near',
  );
  const [own, other] = isConnected ? [present, registered] : [registered, present];
  return {
    hasComputer,
    isConnected,
    own,
    shared,
    computers: own.data ?? other.data,
    groups: isConnected ? shared.data : [],
  };
}

const subtitleOf = ({ shares, canShare }: OwnComputer) =>
  shares > 0 ? texts.sharedWith(shares) : canShare ? texts.shareable : texts.registered;

function Group({ group: { userId, nickname, remark, orvoId, avatar, devices } }: { readonly group: FriendsComputers }) {
  const openConversation = useOpenConversation();
  const owner = personName(remark, nickname, orvoId, userId);
  return devices.map(({ deviceId, name, hasAgent }) => (
    <ComputerRow
      key={deviceId}
      icon="cpu"
      dot={dotColors.on}
      title={`${owner} · ${personName(name)}`}
      subtitle={hasAgent ? texts.agent : texts.chat}
      onPress={() => {
        const conversation = deviceKey(userId, deviceId);
        openConversation({ peerId: userId, nickname, remark, orvoId, avatar, conversation, deviceName: name });
      }}
    />
  ));
}

interface ComputerRowProps {
  readonly icon?: 'monitor' | 'cpu';
  readonly dot: string;
  readonly title: string;
  readonly subtitle: string;
  readonly onPress?: () => void;
}

function ComputerRow({ icon, dot, title, subtitle, onPress }: ComputerRowProps) {
  const tab = useTabStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const content = (
    <>
      <ComputerTile icon={icon ?? 'monitor'} size={40} dot={dot} ground={colors.bgPanel} />
      <View style={styles.words}>
        <Text variant="reading" numberOfLines={2} style={tab.name}>
          {title}
        </Text>
        <Text variant="caption" tone="quiet">
          {subtitle}
        </Text>
      </View>
      {onPress !== undefined && <Icon name="chevron-right" size={18} color={colors.text3} />}
    </>
  );
  if (onPress === undefined) return <View style={[tab.panel, styles.row]}>{content}</View>;
  return (
    <Pressable role="button" aria-label={`${title}，${subtitle}`} onPress={onPress} style={[tab.panel, styles.row]}>
      {content}
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  notice: { flexDirection: 'row', gap: spacing.md },
  words: { flex: 1 },
  section: { gap: spacing.sm },
  head: { minHeight: 24, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  refresh: {
    width: size.touchMin,
    height: size.touchMin,
    marginVertical: -10,
    marginRight: -11,
    alignItems: 'center',
    justifyContent: 'center',
  },
  row: {
    minHeight: 68,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
  },
}));
