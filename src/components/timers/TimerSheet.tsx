import type { ReactNode } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useKeptRead } from '../page-work/use-kept-read';
import { useOrvoStore } from '../shell/app-core';
import { SheetModal } from '../status/SheetModal';
import { Fold } from '../ui/Fold';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import { timerTexts as texts } from './texts';
import { runsOf, timerOf, type Timer } from './timer-records';

interface TimerSheetProps {
  /** As the list knows it; the computer is asked for more. */
  readonly timer: Timer;
  readonly onClose: () => void;
}

/** What a timer does, when, and how it went. It is changed on the computer. */
export function TimerSheet({ timer: known, onClose }: TimerSheetProps) {
  const styles = useStyles();
  const getTimerDetail = useOrvoStore((state) => state.getTimerDetail);
  const { data } = useKeptRead(
    `timer ${known.id}`,
    async () => {
      const { timer, runs } = await getTimerDetail(known.id);
      return { timer: timerOf(timer), runs: runsOf(runs) };
    },
    true,
  );
  const timer = data?.timer ?? known;
  const runs = data?.runs ?? [];
  return (
    <SheetModal
      title={timer.name}
      aside={<Tag tone={timer.enabled ? 'ok' : 'quiet'} text={timer.enabled ? texts.enabled : texts.disabled} />}
      beside={texts.closeDetail}
      onClose={onClose}
      close={texts.close}
      most="70%"
    >
      <View>
        <Fact name={texts.schedule}>{timer.schedule}</Fact>
        <Fact name={texts.nextFire}>{timer.next}</Fact>
        <Fact name={texts.lastFire}>{timer.last}</Fact>
        <Fact name={texts.runCount}>{timer.runCount}</Fact>
        {timer.model !== '' && <Fact name={texts.model}>{timer.model}</Fact>}
      </View>
      <Fold open={timer.prompt !== ''} style={styles.part}>
        <Text variant="line" tone="quiet">
          {texts.prompt}
        </Text>
        <Text selectable style={styles.prompt}>
          {timer.prompt}
        </Text>
      </Fold>
      <Fold open={runs.length > 0} style={styles.part}>
        <Text variant="line" tone="quiet">
          {texts.runs}
        </Text>
        {runs.map(({ time, outcome }, place) => (
          <View key={place} accessible style={styles.run}>
            <Text variant="caption" tone="faint" style={styles.time}>
              {time}
            </Text>
            <Text variant="caption" tone="quiet" numberOfLines={1} style={styles.outcome}>
              {outcome}
            </Text>
          </View>
        ))}
      </Fold>
    </SheetModal>
  );
}

function Fact({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  const styles = useStyles();
  return (
    <View accessible style={styles.fact}>
      <Text variant="line" tone="quiet">
        {name}
      </Text>
      <Text style={styles.value}>{children}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  fact: { minHeight: 36, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.lg },
  value: { flexGrow: 1, flexShrink: 1, textAlign: 'right' },
  part: { gap: spacing.xs },
  prompt: {
    paddingHorizontal: 14,
    paddingVertical: spacing.md,
    borderRadius: radius.lg,
    overflow: 'hidden',
    backgroundColor: colors.inputFill,
  },
  run: { minHeight: 28, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  time: { minWidth: 76, fontVariant: ['tabular-nums'] },
  outcome: { flex: 1 },
}));
