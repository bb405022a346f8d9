import { View, type StyleProp, type ViewStyle } from 'react-native';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../Icon';
import type { IconName } from '../icon-shapes';
import { Text } from '../Text';

interface RowNoteProps {
  readonly icon: IconName;
  readonly text: string;
  /** Something has failed: it is read out, too. */
  readonly isTrouble?: boolean;
  readonly style?: StyleProp<ViewStyle>;
}

/** One line about the rows beside it. */
export function RowNote({ icon, text, isTrouble = false, style }: RowNoteProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  return (
    <View {...(isTrouble && { role: 'alert', 'aria-live': 'assertive' })} style={[styles.note, style]}>
      <Icon name={icon} size={16} color={isTrouble ? ink.danger : colors.text2} />
      <Text variant="caption" tone={isTrouble ? 'danger' : 'quiet'} style={styles.words}>
        {text}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  note: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  words: { flex: 1 },
}));
