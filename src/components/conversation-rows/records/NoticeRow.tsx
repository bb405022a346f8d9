import { memo } from 'react';
import { View } from 'react-native';
import type { NoticeRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../../ui/Icon';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { Mono } from '../Mono';
import { SideBar } from '../RowPlates';
import { useToneColor } from '../use-tone-color';
import { useUnfolding } from '../use-unfolding';
import { resolveNoticeDisplay } from './notice-families';

/** A line of information about the session; a tap shows all of it. */
export const NoticeRow = memo(function NoticeRow({ row }: { readonly row: Row }) {
  const styles = useStyles();
  const [expanded, toggle] = useUnfolding(row.id);
  const { icon, label, tone } = resolveNoticeDisplay(row);
  const color = useToneColor(tone);
  const { text, customType, attribution } = row;
  return (
    <Pressable role="button" aria-label={`${label}：${text}`} aria-expanded={expanded} onPress={toggle} style={styles.target}>
      <SideBar tone={color} style={styles.bar}>
        <View style={styles.head}>
          <Icon name={icon} size={14} color={color} />
          <Text variant="label" tone={tone} style={styles.label}>
            {label}
          </Text>
          {!expanded && (
            <Text variant="line" tone="quiet" numberOfLines={1} style={styles.gist}>
              {text}
            </Text>
          )}
        </View>
        {expanded && (
          <>
            <Text variant="line" tone="quiet">
              {text}
            </Text>
            {customType !== undefined && customType !== '' && <Mono tiny>{`${customType}${attribution ? ` · ${attribution}` : ''}`}</Mono>}
          </>
        )}
      </SideBar>
    </Pressable>
  );
});

const useStyles = makeStyles(({ size, spacing }) => ({
  target: { alignSelf: 'flex-start', maxWidth: '100%' },
  bar: { minHeight: size.touchMin, justifyContent: 'center', gap: spacing.xs, paddingVertical: spacing.sm },
  head: { flexDirection: 'row', alignItems: 'center', gap: 7 },
  label: { flexShrink: 0, fontWeight: '700' },
  gist: { flexShrink: 1 },
}));
