import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { CodeText } from '../ui/CodeText';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';

interface FileButtonProps {
  readonly icon: 'image' | 'file-text';
  readonly label: string;
  readonly busy?: boolean;
  readonly disabled?: boolean;
  readonly color?: string | undefined;
  readonly onPress: () => void;
}

/** Stands for a file that comes when it is tapped. */
export function FileButton({ icon, label, busy = false, disabled = false, color, onPress }: FileButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const ink = color ?? colors.accentBright;
  return (
    <Pressable role="button" aria-busy={busy} disabled={disabled || busy} onPress={onPress} style={styles.button}>
      <Icon name={icon} size={14} color={ink} />
      <CodeText variant="line" numberOfLines={1} style={[styles.name, { color: ink }, !disabled && styles.opens]}>
        {label}
      </CodeText>
    </Pressable>
  );
}

const useStyles = makeStyles(({ size }) => ({
  button: { minHeight: size.touchMin, marginVertical: -8, flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1 },
  opens: { textDecorationLine: 'underline' },
}));
