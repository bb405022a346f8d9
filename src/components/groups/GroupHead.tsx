import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { usePageName } from '../shell/place/use-page-name';
import { IconButton } from '../ui/IconButton';
import { Text } from '../ui/Text';
import { GroupTag } from './GroupTag';
import { chatTexts as texts, listTexts } from './texts';

interface GroupHeadProps {
  readonly name: string;
  readonly heads: number;
  readonly isLeaving: boolean;
  readonly onBack: () => void;
  readonly onLeave: () => void;
}

export function GroupHead({ name, heads, isLeaving, onBack, onLeave }: GroupHeadProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  usePageName(name);
  return (
    <View style={styles.bar}>
      <IconButton icon="arrow-left" label={texts.back} onPress={onBack} />
      <View style={styles.words}>
        <View style={styles.line}>
          <GroupTag lit label={listTexts.tag} />
          <Text variant="reading" role="heading" inBar numberOfLines={1} style={styles.name}>
            {name}
          </Text>
        </View>
        <Text variant="tiny" tone="faint" inBar numberOfLines={1}>
          {texts.members(heads)}
        </Text>
      </View>
      <IconButton icon="log-out" label={texts.leave} color={colors.text2} busy={isLeaving} onPress={onLeave} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  bar: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingHorizontal: 5,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  words: { flex: 1, minWidth: 0 },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  name: { flex: 1, minWidth: 0, fontWeight: '600' },
}));
