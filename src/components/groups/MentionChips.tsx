import { memo } from 'react';
import { ScrollView } from 'react-native';
import { personName } from '../../features/friends/model/person-name';
import type { GroupFace } from '../../features/friends/model/same-records';
import { makeStyles } from '../../theme/make-styles';
import { Chip } from '../ui/Chip';
import { Text } from '../ui/Text';
import { backToInput, keepFocus } from '../ui/touch/keep-focus';
import { memberLabels } from './texts';

interface MentionChipsProps {
  readonly members: readonly GroupFace[];
  readonly isMeant: (member: GroupFace) => boolean;
  readonly onMention: (member: GroupFace) => void;
}

/** Whom one can address with one touch. */
export function MentionChips({ members, isMeant, onMention }: MentionChipsProps) {
  const styles = useStyles();
  return (
    <ScrollView
      horizontal
      keyboardShouldPersistTaps="always"
      showsHorizontalScrollIndicator={false}
      style={styles.scroll}
      contentContainerStyle={styles.row}
    >
      {members.map((member) => (
        <Mention key={member.memberId} member={member} chosen={isMeant(member)} onMention={onMention} />
      ))}
    </ScrollView>
  );
}

interface MentionProps extends Pick<MentionChipsProps, 'onMention'> {
  readonly member: GroupFace;
  readonly chosen: boolean;
}

/** There may be many, and each letter that is typed asks for them. */
const Mention = memo(function Mention({ member, chosen, onMention }: MentionProps) {
  const styles = useStyles();
  const label = `@${personName(member.displayName)} (${memberLabels[member.memberType]})`;
  return (
    <Chip
      {...keepFocus}
      aria-label={label}
      aria-selected={chosen}
      onPress={(event) => {
        onMention(member);
        backToInput(event);
      }}
      look={[styles.chip, chosen && styles.chosen]}
    >
      <Text variant="caption" tone={chosen ? 'accent' : 'quiet'} inBar numberOfLines={1}>
        {label}
      </Text>
    </Chip>
  );
});

const useStyles = makeStyles(({ colors, spacing }) => ({
  scroll: { flexGrow: 0 },
  row: { paddingHorizontal: spacing.md, gap: spacing.sm },
  chip: { maxWidth: 260 },
  chosen: { borderColor: colors.accent },
}));
