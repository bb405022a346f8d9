import { View } from 'react-native';
import type { GroupInviteEntry } from '../../features/control-plane/clients/model/group-replies';
import { personName } from '../../features/friends/model/person-name';
import { makeStyles } from '../../theme/make-styles';
import { FriendButton } from '../ui/FriendButton';
import { RowName } from '../ui/rows/RowName';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { listTexts as texts, memberLabels } from './texts';

export type InviteAnswer = 'accept' | 'decline';

interface InviteCardProps {
  readonly invite: GroupInviteEntry;
  /** The answer that is on its way. */
  readonly busy: InviteAnswer | null;
  readonly onAnswer: (answer: InviteAnswer) => void;
}

export function InviteCard({ invite, busy, onAnswer }: InviteCardProps) {
  const styles = useStyles();
  const { groupName, inviterName, inviterId, memberType } = invite;
  const name = personName(groupName, texts.invite);
  return (
    <View role="group" aria-label={name} style={styles.card}>
      <View style={[styles.words, !useIsRoomy() && styles.whole]}>
        <RowName style={styles.name}>{name}</RowName>
        <Text variant="caption" tone="quiet" numberOfLines={2}>
          {texts.invitedBy(personName(inviterName, inviterId), memberLabels[memberType])}
        </Text>
      </View>
      <View style={styles.buttons}>
        {(['accept', 'decline'] as const).map((answer) => (
          <FriendButton
            key={answer}
            title={texts[answer]}
            lit={answer === 'accept'}
            busy={busy === answer}
            onPress={() => {
              onAnswer(answer);
            }}
          />
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ panel, spacing }) => ({
  card: {
    ...panel,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: 10,
  },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 130, minWidth: 0 },
  // The buttons go below.
  whole: { flexBasis: '100%' },
  name: { fontWeight: '600' },
  buttons: { flexDirection: 'row', gap: spacing.md },
}));
