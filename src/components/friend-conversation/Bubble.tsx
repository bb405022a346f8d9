import { View } from 'react-native';
import type { LetterRow } from '../../features/friends/model/conversation-rows';
import { makeStyles } from '../../theme/make-styles';
import { ComputerTile } from '../friends/ComputerTile';
import { FriendAvatar } from '../friends/FriendAvatar';
import { dotColors } from '../friends/texts';
import { timeOfDay } from '../friends/words';
import { SpeechBubble } from '../ui/SpeechBubble';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import { talkTexts as texts } from './texts';
import type { Peer } from './use-peer';
import { WrittenText } from './WrittenText';

interface BubbleProps {
  readonly row: LetterRow & { readonly kind: 'text' };
  readonly peer: Peer;
}

const tones = { read: 'ok', failed: 'danger', delivered: 'faint', queued: 'faint', pending: 'faint' } as const;

/** One letter. Whoever wrote it, it is plain text. */
export function Bubble({ row: { text, byAgent, at, delivery }, peer: { avatar, name } }: BubbleProps) {
  const styles = useStyles();
  const isOwn = delivery !== null;
  return (
    <View style={[styles.row, isOwn && styles.own]}>
      {!isOwn && (byAgent ? <ComputerTile size={28} dot={dotColors.on} /> : <FriendAvatar avatar={avatar} name={name} size={28} />)}
      <View style={[styles.column, isOwn && styles.ownColumn]}>
        {byAgent && <Tag tone="accent" text={texts.agent} />}
        <SpeechBubble isOwn={isOwn} by={isOwn ? texts.me : name}>
          <WrittenText
            text={text ?? texts.tooOld}
            byAgent={byAgent}
            tone={text === null ? 'quiet' : 'plain'}
            style={isOwn && styles.ownText}
          />
        </SpeechBubble>
        <View style={styles.below}>
          <Text variant="tiny" tone="faint">
            {timeOfDay(at)}
          </Text>
          {delivery !== null && (
            <Text variant="tiny" tone={tones[delivery.tone]} style={['read', 'failed'].includes(delivery.tone) && styles.strong}>
              {delivery.label}
            </Text>
          )}
        </View>
      </View>
    </View>
  );
}

/** Something that happened between the two. */
export function EventPill({ text }: { readonly text: string }) {
  const styles = useStyles();
  return (
    <View style={styles.pill}>
      <Text variant="caption" tone="quiet">
        {text}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, ownLetter }) => ({
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.sm },
  own: { justifyContent: 'flex-end' },
  column: { flexShrink: 1, maxWidth: 282, alignItems: 'flex-start', gap: spacing.xs },
  ownColumn: { alignItems: 'flex-end' },
  ownText: { color: ownLetter.text },
  below: { flexDirection: 'row', gap: spacing.sm, paddingHorizontal: spacing.xs },
  strong: { fontWeight: '600' },
  pill: {
    alignSelf: 'center',
    paddingHorizontal: spacing.md,
    paddingVertical: 5,
    borderRadius: radius.md,
    backgroundColor: colors.inputFill,
  },
}));
