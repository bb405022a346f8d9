import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { useRowStyles } from '../ui/rows/use-row-styles';
import { Text } from '../ui/Text';
import type { Channel } from './payment-order';

interface ChannelMeta {
  readonly id: Channel;
  readonly name: string;
  readonly subtitle: string;
  readonly icon: IconName;
  readonly color: string;
}

export const CHANNEL_META: readonly ChannelMeta[] = [
  { id: 'wechat', name: '微信支付', subtitle: '推荐 · 扫码即付', icon: 'message-circle', color: '#34D399' },
  { id: 'alipay', name: '支付宝', subtitle: '扫码或跳转 App', icon: 'credit-card', color: '#60A5FA' },
];

interface ChannelRowProps extends ChannelMeta {
  readonly chosen: boolean;
  readonly disabled: boolean;
  readonly first: boolean;
  readonly onChoose: (channel: Channel) => void;
}

/** A way to pay. */
export function ChannelRow({ id, name, subtitle, icon, color, chosen, disabled, first, onChoose }: ChannelRowProps) {
  const styles = useStyles();
  const rows = useRowStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="radio"
      aria-label={`${name}，${subtitle}`}
      aria-checked={chosen}
      disabled={disabled}
      onPress={() => {
        onChoose(id);
      }}
      style={({ pressed }) => [rows.row, !first && rows.divided, pressed && rows.pressed, disabled && rows.disabled]}
    >
      <View style={[styles.icon, { backgroundColor: `${color}24` }]}>
        <Icon name={icon} size={18} color={color} />
      </View>
      <View style={styles.words}>
        <Text style={styles.name}>{name}</Text>
        <Text variant="caption" tone="quiet">
          {subtitle}
        </Text>
      </View>
      {chosen && <Icon name="check" size={20} color={colors.accentBright} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, radius }) => ({
  icon: { width: 34, height: 34, borderRadius: radius.sm, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  name: { fontWeight: '500' },
}));
