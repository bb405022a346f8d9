import { memo } from 'react';
import { View } from 'react-native';
import { groupMessagePlainText } from '../../../shared/friends/group-card';
import type { GroupMessage } from '../../../shared/friends/group-records';
import { personName } from '../../features/friends/model/person-name';
import { makeStyles } from '../../theme/make-styles';
import { WrittenText } from '../friend-conversation/WrittenText';
import { conversationTexts } from '../friends/texts';
import { SpeechBubble } from '../ui/SpeechBubble';
import { Text } from '../ui/Text';
import { GroupTag } from './GroupTag';
import { memberLabels } from './texts';

interface GroupBubbleProps {
  readonly message: GroupMessage;
  readonly isOwn: boolean;
}

/** Whoever wrote it, it is plain text. A group is read again every few seconds: only what is new is drawn. */
export const GroupBubble = memo(function GroupBubble({ message, isOwn }: GroupBubbleProps) {
  const styles = useStyles();
  const { text, senderName, senderAccountId, senderType } = message;
  return (
    <View style={[styles.column, isOwn && styles.ownColumn]}>
      {!isOwn && (
        <View style={styles.sender}>
          <Text variant="caption" tone="faint" numberOfLines={1} style={styles.name}>
            {personName(senderName, senderAccountId)}
          </Text>
          <GroupTag lit={senderType === 'agent'} label={memberLabels[senderType]} />
        </View>
      )}
      <SpeechBubble isOwn={isOwn} by={isOwn ? conversationTexts.me : undefined}>
        <WrittenText text={groupMessagePlainText(text)} style={isOwn && styles.ownText} />
      </SpeechBubble>
    </View>
  );
});

const useStyles = makeStyles(({ spacing, ownLetter }) => ({
  column: { alignSelf: 'flex-start', alignItems: 'flex-start', maxWidth: '86%', gap: spacing.xs },
  ownColumn: { alignSelf: 'flex-end' },
  sender: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 6, paddingLeft: spacing.xxs },
  name: { flexShrink: 1 },
  ownText: { color: ownLetter.text },
}));
