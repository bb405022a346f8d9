import { View } from 'react-native';
import { personName } from '../../features/friends/model/person-name';
import { makeStyles } from '../../theme/make-styles';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { FriendAvatar } from './FriendAvatar';
import { ListNote } from './ListNote';
import { useOpenConversation } from './use-open-conversation';
import { usePerson } from './use-person';
import { mobileFriendText as f } from './words';

interface ProfileCardSheetProps {
  readonly userId: string;
  /** Where one is writing to this person already, there is no other way to. */
  readonly isOpenAlready?: boolean;
  readonly onClose: () => void;
}

/** Who somebody is, a friend or not, and the way to write to them. Drawn under the person's id. */
export function ProfileCardSheet({ userId, isOpenAlready = false, onClose }: ProfileCardSheetProps) {
  const styles = useStyles();
  const openConversation = useOpenConversation();
  const { data, loading } = usePerson(userId, true);
  const { nickname = '', avatar = '', remark = '', orvoId = '' } = data ?? {};
  const name = personName(remark, nickname, userId);
  // Nothing moves below a finger when the answer comes.
  const isComing = data !== null || loading;
  return (
    <StatusModal transparent onRequestClose={onClose}>
      <DialogCard label={data === null ? f('details') : name} beside={{ label: f('close'), onPress: onClose }} style={styles.card}>
        <View style={styles.person}>
          {data === null ? (
            <ListNote kind={loading ? 'waiting' : 'nothing'} text={f(loading ? 'loading' : 'unavailable')} />
          ) : (
            <>
              <FriendAvatar avatar={avatar} name={nickname} size={48} />
              <View style={styles.words}>
                <Text variant="title" role="heading" numberOfLines={2}>
                  {name}
                </Text>
                <Text variant="line" tone="quiet" numberOfLines={1}>
                  {personName(orvoId, userId)}
                </Text>
              </View>
            </>
          )}
        </View>
        {isComing && <Text tone="quiet">{f('permissionsHint')}</Text>}
        <View>
          {isComing && (
            <Button
              label={f('send')}
              disabled={data === null}
              onPress={() => {
                onClose();
                if (!isOpenAlready) openConversation({ peerId: userId, nickname, remark, orvoId, avatar });
              }}
            />
          )}
          <Button kind="plain" size="large" label={f('close')} onPress={onClose} style={styles.close} />
        </View>
      </DialogCard>
    </StatusModal>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  card: { gap: spacing.md, paddingBottom: spacing.sm },
  person: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 14 },
  words: { flex: 1 },
  close: { minHeight: size.inputPill },
}));
