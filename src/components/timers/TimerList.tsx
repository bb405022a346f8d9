import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOpenModal } from '../shell/use-open-modal';
import { StatusModal } from '../status/StatusModal';
import { Icon } from '../ui/Icon';
import { Appearing, Dimming } from '../ui/motion/appearing';
import { Pressable } from '../ui/Pressable';
import { RowName } from '../ui/rows/RowName';
import { StatusDot } from '../ui/StatusDot';
import { Text } from '../ui/Text';
import { timerTexts as texts } from './texts';
import { timersOf, type Timer } from './timer-records';
import { TimerSheet } from './TimerSheet';

interface TimerListProps {
  /** As the computer tells of them; null until they have been read. */
  readonly timers: readonly unknown[] | null;
  readonly hasFailed: boolean;
  readonly onClose: () => void;
}

/** Hangs under its bell. A timer that is tapped takes its place. */
export default function TimerList({ timers: told, hasFailed, onClose }: TimerListProps) {
  const timers = told && timersOf(told);
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const [chosen, choose] = useState<Timer | null>(null);
  useOpenModal('timers');
  if (chosen !== null) return <TimerSheet timer={chosen} onClose={onClose} />;
  const instead = timers === null ? (hasFailed ? texts.notRead : texts.reading) : timers.length === 0 ? texts.none : null;
  return (
    <StatusModal transparent onRequestClose={onClose}>
      <View style={[styles.window, { paddingTop: top + BELOW_THE_BELL, paddingBottom: bottom + 16 }]}>
        <Dimming style={styles.ground} />
        <Appearing style={styles.place}>
          <View role="dialog" aria-modal aria-label={texts.title} tabIndex={-1} style={styles.panel}>
            <View style={styles.head}>
              <Text variant="title" role="heading">
                {texts.title}
              </Text>
              {timers !== null && (
                <Text variant="title" tone="faint" style={styles.count}>
                  {timers.length}
                </Text>
              )}
            </View>
            {instead !== null && (
              <Text tone="quiet" style={styles.instead}>
                {instead}
              </Text>
            )}
            <ScrollView style={styles.list}>
              {timers?.map((timer) => (
                <TimerRow key={timer.id} timer={timer} onChoose={choose} />
              ))}
            </ScrollView>
          </View>
        </Appearing>
        <Pressable role="button" aria-label={texts.closeList} onPress={onClose} style={StyleSheet.absoluteFill} />
      </View>
    </StatusModal>
  );
}

/** The room for notices, the bar, and a little air. */
const BELOW_THE_BELL = 82;

function TimerRow({ timer, onChoose }: { readonly timer: Timer; readonly onChoose: (timer: Timer) => void }) {
  const { name, enabled, schedule, next } = timer;
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={texts.row(name)}
      onPress={() => {
        onChoose(timer);
      }}
      style={styles.row}
    >
      <StatusDot tone={enabled ? 'ok' : 'quiet'} />
      <View style={styles.words}>
        <RowName tone={enabled ? 'plain' : 'quiet'} style={styles.name}>
          {name}
        </RowName>
        <Text variant="caption" tone="quiet">
          {texts.next(schedule, next)}
        </Text>
      </View>
      <Icon name="chevron-right" size={18} color={colors.text3} />
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  window: { flex: 1, paddingHorizontal: spacing.lg },
  ground: { ...StyleSheet.absoluteFill, backgroundColor: colors.overlay },
  place: { zIndex: 1, flexShrink: 1, width: '100%', maxWidth: 560, alignSelf: 'center' },
  panel: {
    outlineWidth: 0,
    flexShrink: 1,
    paddingVertical: spacing.sm,
    borderRadius: radius.xl,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
  head: { flexDirection: 'row', gap: spacing.sm, paddingHorizontal: spacing.xl, paddingTop: spacing.sm, paddingBottom: spacing.xs },
  count: { fontWeight: '400' },
  instead: { paddingHorizontal: spacing.xl, paddingVertical: spacing.md },
  list: { flexGrow: 0, flexShrink: 1 },
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.xl,
    paddingVertical: spacing.sm,
  },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  name: { fontWeight: '600' },
}));
