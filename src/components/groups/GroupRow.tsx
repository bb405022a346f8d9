import { View } from 'react-native';
import { capText } from '../../../lib/cut-text';
import { groupMessagePreviewText } from '../../../shared/friends/group-card';
import type { GroupListEntry } from '../../features/control-plane/clients/model/group-replies';
import { personName } from '../../features/friends/model/person-name';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { RowName } from '../ui/rows/RowName';
import { Text } from '../ui/Text';
import { GroupTag } from './GroupTag';
import { listTexts as texts } from './texts';

const LONGEST_PREVIEW = 100;

interface GroupRowProps {
  readonly group: GroupListEntry;
  readonly onOpen: (groupId: string) => void;
}

export function GroupRow({ group: { groupId, name, memberCount, lastMessage }, onOpen }: GroupRowProps) {
  const styles = useStyles();
  const { group } = useTheme();
  const title = personName(name, texts.tag);
  const heads = texts.heads(memberCount);
  const words =
    lastMessage === undefined
      ? texts.noMessage
      : `${personName(lastMessage.senderName, lastMessage.senderAccountId)}: ${capText(groupMessagePreviewText(lastMessage.text), LONGEST_PREVIEW)}`;
  return (
    <Pressable
      role="button"
      aria-label={[title, heads, words].join('，')}
      onPress={() => {
        onOpen(groupId);
      }}
      style={styles.row}
    >
      <View style={styles.tile}>
        <Icon name="users" size={22} color={group.text} />
      </View>
      <View style={styles.words}>
        <View style={styles.line}>
          <GroupTag lit label={texts.tag} />
          <RowName variant="reading" style={styles.name}>
            {title}
          </RowName>
          <Text variant="caption" tone="faint">
            {heads}
          </Text>
        </View>
        <Text variant="line" tone="quiet" numberOfLines={1}>
          {words}
        </Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, radius, group }) => ({
  row: { minHeight: 64, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  tile: { width: 42, height: 42, borderRadius: radius.md, alignItems: 'center', justifyContent: 'center', backgroundColor: group.tile },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  name: { flex: 1, minWidth: 0, fontWeight: '600' },
}));
