import { View } from 'react-native';
import { showUnseen } from '../../../lib/show-unseen';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';

interface FileNameProps {
  readonly name: string;
  readonly icon?: 'image' | 'file-text';
  readonly color?: string;
}

/** Stands for a picture or another file that is not shown. */
export function FileName({ name, icon = 'image', color }: FileNameProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const ink = color ?? colors.text2;
  return (
    <View style={styles.line}>
      <Icon name={icon} size={14} color={ink} />
      <Text variant="line" numberOfLines={1} style={[styles.name, { color: ink }]}>
        {showUnseen(name)}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1 },
}));
