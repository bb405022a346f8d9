import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { formatTurnDuration } from '../../features/control-plane/sessions/model/rows/turn-timing';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { rowTexts } from '../conversation-rows/texts';
import { StatusModal } from '../status/StatusModal';
import { Icon } from '../ui/Icon';
import { Dimming } from '../ui/motion/appearing';
import { createMotion } from '../ui/motion/create-motion';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { messageRowActions, type RowAction } from './row-actions';
import { conversationTexts as texts } from './texts';

interface MessageActionSheetProps {
  readonly row: ChatRow | null;
  readonly onSelect: (key: RowAction['key']) => void;
  readonly onClose: () => void;
}

const Rising = createMotion({ ms: 200, once: true, frames: [{ translateY: 240 }, { translateY: 0 }] });

const icons = { copy: 'copy', select: 'type', drain: 'send', recall: 'x-circle' } as const;

/** What can be done with the message that was held down. */
export function MessageActionSheet({ row, onSelect, onClose }: MessageActionSheetProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const actions = row === null ? [] : messageRowActions(row);
  if (row === null || actions.length === 0) return null;
  const timing = row.kind === 'assistant' ? row.turnTiming : undefined;
  return (
    <StatusModal transparent onRequestClose={onClose}>
      <Dimming style={[StyleSheet.absoluteFill, styles.ground]} />
      <Rising style={styles.window}>
        <Pressable role="button" aria-label={texts.closeMenu} onPress={onClose} style={StyleSheet.absoluteFill} />
        <View
          role="dialog"
          aria-modal
          aria-label={texts.message}
          tabIndex={-1}
          style={[styles.menu, { marginBottom: Math.max(16, bottom) }]}
        >
          {timing !== undefined && (
            <Text role="note" variant="caption" tone="faint" onPress={onClose} style={styles.note}>
              {rowTexts.turnTook(formatTurnDuration(timing.durationMs))}
            </Text>
          )}
          {actions.map(({ key, label, destructive = false }, place) => (
            <Pressable
              key={key}
              role="button"
              aria-label={label}
              onPress={() => {
                onSelect(key);
              }}
              style={[styles.action, place > 0 && styles.divided]}
            >
              <Icon name={icons[key]} color={destructive ? ink.danger : colors.text1} />
              <Text variant="reading" tone={destructive ? 'danger' : 'plain'} style={styles.label}>
                {label}
              </Text>
            </Pressable>
          ))}
        </View>
      </Rising>
    </StatusModal>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  window: { flex: 1, justifyContent: 'flex-end', paddingHorizontal: spacing.md },
  ground: { backgroundColor: colors.overlay },
  menu: {
    outlineWidth: 0,
    width: '100%',
    maxWidth: 560,
    alignSelf: 'center',
    borderRadius: radius.sheet,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.bgElevated,
    overflow: 'hidden',
  },
  note: { paddingTop: 14, paddingBottom: spacing.xs, paddingHorizontal: spacing.xl },
  action: {
    minHeight: 54,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: spacing.xl,
    paddingVertical: spacing.sm,
  },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  label: { flex: 1 },
}));
