import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';

interface BellButtonProps {
  readonly icon: IconName;
  readonly label: string;
  readonly hint?: string | undefined;
  /** How many wait; "" for none. */
  readonly count: string;
  /** The number may be out of date. */
  readonly isOld?: boolean;
  readonly onPress: () => void;
}

/** A sign in the bar of the home page, with the number of what is behind it. */
export function BellButton({ icon, label, hint, count, isOld = false, onPress }: BellButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={label}
      {...(hint !== undefined && { accessibilityHint: hint })}
      onPress={onPress}
      style={styles.bell}
    >
      <Icon name={icon} size={22} color={isOld ? colors.warn : colors.text2} />
      {count !== '' && (
        <View style={[styles.badge, count.length > 2 && styles.wide]}>
          <Text variant="tiny" tone="onAccent" allowFontScaling={false} style={styles.number}>
            {count}
          </Text>
        </View>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, size, radius }) => ({
  bell: { width: size.touchMin, height: size.touchMin, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
  badge: {
    position: 'absolute',
    top: 3,
    left: 26,
    minWidth: 16,
    height: 16,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    borderWidth: 1.5,
    borderColor: colors.bgBase,
    backgroundColor: colors.accentDeep,
  },
  wide: { left: 22 },
  number: { fontSize: 10, lineHeight: 13, fontWeight: '700' },
}));
