import { View } from 'react-native';
import type { Friend } from '../../features/control-plane/storage/model/display-payloads';
import { personName } from '../../features/friends/model/person-name';
import { makeStyles } from '../../theme/make-styles';
import { FriendButton } from '../ui/FriendButton';
import { Pressable } from '../ui/Pressable';
import { RowName } from '../ui/rows/RowName';
import { Text } from '../ui/Text';
import { FriendAvatar } from './FriendAvatar';
import { useOpenConversation } from './use-open-conversation';
import { mobileFriendText as f } from './words';

const deeds = ['remark', 'remove', 'block'] as const;
export type FriendDeed = (typeof deeds)[number];

interface FriendRowProps {
  readonly friend: Friend;
  /** What is being done, as "<id> <deed>". */
  readonly busy: string | null;
  readonly holdsUp: boolean;
  readonly onOpenProfile: (userId: string) => void;
  readonly onDo: (deed: FriendDeed, friend: Friend) => void;
}

export function FriendRow({ friend, busy, holdsUp, onOpenProfile, onDo }: FriendRowProps) {
  const styles = useStyles();
  const openConversation = useOpenConversation();
  const { userId, nickname, avatar, orvoId, remark } = friend;
  const name = personName(remark, nickname, userId);
  return (
    <View role="group" aria-label={name} style={styles.panel}>
      <Pressable
        role="button"
        aria-label={name}
        onPress={() => {
          onOpenProfile(userId);
        }}
        style={styles.person}
      >
        <FriendAvatar avatar={avatar} name={remark || nickname} size={40} />
        <View style={styles.words}>
          <RowName variant="reading" style={styles.name}>
            {name}
          </RowName>
          <Text variant="caption" tone="quiet" numberOfLines={1}>
            {personName(orvoId, userId)}
          </Text>
        </View>
      </Pressable>
      <View style={styles.buttons}>
        <FriendButton
          grows
          title={f('send')}
          onPress={() => {
            openConversation({ peerId: userId, nickname, remark, orvoId, avatar });
          }}
        />
        {deeds.map((deed) => (
          <FriendButton
            key={deed}
            grows
            title={f(deed)}
            busy={busy === `${userId} ${deed}`}
            disabled={holdsUp}
            onPress={() => {
              onDo(deed, friend);
            }}
          />
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ panel, spacing }) => ({
  panel: { ...panel, gap: spacing.xxs, paddingTop: spacing.sm, paddingHorizontal: spacing.md, paddingBottom: 10 },
  person: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  words: { flex: 1 },
  name: { fontWeight: '600' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.sm },
}));
