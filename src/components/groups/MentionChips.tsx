import { memo } from 'react';
import { ScrollView, View } from 'react-native';
import { personName } from '../../features/friends/model/person-name';
import type { GroupFace } from '../../features/friends/model/same-records';
import { makeStyles } from '../../theme/make-styles';
import { keepFocus } from '../composer/keep-focus';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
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
        <Chip key={member.memberId} member={member} chosen={isMeant(member)} onMention={onMention} />
      ))}
    </ScrollView>
  );
}

interface ChipProps extends Pick<MentionChipsProps, 'onMention'> {
  readonly member: GroupFace;
  readonly chosen: boolean;
}

/** There may be many, and each letter that is typed asks for them. */
const Chip = memo(function Chip({ member, chosen, onMention }: ChipProps) {
  const styles = useStyles();
  const label = `@${personName(member.displayName)} (${memberLabels[member.memberType]})`;
  return (
    <Pressable
      {...keepFocus}
      role="button"
      aria-label={label}
      aria-pressed={chosen}
      onPress={() => {
        onMention(member);
      }}
      style={styles.target}
    >
      <View style={[styles.chip, chosen && styles.chosen]}>
        <Text variant="caption" tone={chosen ? 'accent' : 'quiet'} inBar numberOfLines={1}>
          {label}
        </Text>
      </View>
    </Pressable>
  );
});

const useStyles = makeStyles(({ panel, colors, spacing, size }) => ({
  scroll: { flexGrow: 0 },
  row: { paddingHorizontal: spacing.md, gap: spacing.sm },
  target: { minHeight: size.touchMin, justifyContent: 'center' },
  chip: { ...panel, minHeight: 36, maxWidth: 260, justifyContent: 'center', paddingHorizontal: spacing.md, borderRadius: 18 },
  chosen: { borderColor: colors.accent },
}));
