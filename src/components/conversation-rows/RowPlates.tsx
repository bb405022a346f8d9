// What records and cards of a conversation stand on.
import type { ReactNode } from 'react';
import { View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Text } from '../ui/Text';

/** A word at the end of a line. */
export function EndTag({ children, mono = false }: { readonly children: string; readonly mono?: boolean }) {
  const styles = useStyles();
  return (
    <View style={[styles.tag, mono && styles.technical]}>
      <Text variant="tiny" tone="faint" numberOfLines={1} style={mono && styles.mono}>
        {children}
      </Text>
    </View>
  );
}

interface PlateProps {
  readonly icon: IconName;
  readonly color: string;
  readonly end: ReactNode;
  readonly children: ReactNode;
}

/** A record: one line that says what was decided. */
export function Plate({ icon, color, end, children }: PlateProps) {
  const styles = useStyles();
  return (
    <View style={styles.plate}>
      <Icon name={icon} size={16} color={color} />
      {children}
      {end}
    </View>
  );
}

/** Side information, with its tone at the edge. */
export function SideBar({
  tone,
  style,
  children,
}: {
  readonly tone?: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}) {
  const styles = useStyles();
  return <View style={[styles.side, tone !== undefined && { borderLeftColor: tone }, style]}>{children}</View>;
}

const useStyles = makeStyles(({ colors, radius, size, monoFont }) => ({
  tag: { flexShrink: 0, maxWidth: '50%', paddingVertical: 2, paddingHorizontal: 7, borderRadius: 9, backgroundColor: colors.bgPanel2 },
  technical: { maxWidth: '100%' },
  mono: { fontFamily: monoFont },
  plate: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 9,
    minHeight: size.touchMin,
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderRadius: radius.md,
    backgroundColor: colors.bgPanel,
  },
  side: {
    paddingLeft: 11,
    paddingRight: 14,
    borderLeftWidth: 3,
    borderLeftColor: colors.hairlineStrong,
    borderTopLeftRadius: 4,
    borderBottomLeftRadius: 4,
    borderTopRightRadius: radius.md,
    borderBottomRightRadius: radius.md,
    backgroundColor: colors.inputFill,
  },
}));
