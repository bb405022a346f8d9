import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { CodeText } from '../ui/CodeText';
import { Icon } from '../ui/Icon';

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
      <CodeText variant="line" numberOfLines={1} style={[styles.name, { color: ink }]}>
        {name}
      </CodeText>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1 },
}));
