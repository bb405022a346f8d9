import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Text } from '../ui/Text';

interface RoadLineProps {
  readonly icon: IconName;
  readonly text: string;
  /** What stands below it can be used. */
  readonly open: boolean;
}

/** Says on which road the computer is, and whether that is enough for the page. */
export function RoadLine({ icon, text, open }: RoadLineProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  return (
    <View accessible role="group" aria-label={text} style={[styles.line, open && styles.open]}>
      <Icon name={icon} size={16} color={open ? ink.ok : colors.text2} />
      <Text variant="line" tone={open ? 'ok' : 'quiet'} style={styles.text}>
        {text}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  line: {
    minHeight: 36,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: 6,
    borderRadius: radius.md,
    backgroundColor: colors.inputFill,
  },
  open: { backgroundColor: colors.okSoft },
  text: { flex: 1 },
}));
