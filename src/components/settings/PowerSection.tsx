import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { OrvoRequestError } from '../../features/control-plane/clients/model/request-errors';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { useApp } from '../shell/app-core';
import { ChoiceRow } from '../ui/rows/ChoiceRow';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import { sleepTexts as texts } from './texts';

type Mode = (typeof texts.modes)[number]['value'];

/** Connected and in step: the computer has time for questions that nobody waits for. */
const canRead = ({ connectionState, realtimeHealth, realtimeSyncStatus }: RuntimeData) =>
  connectionState === 'connected' && realtimeHealth === 'live' && (realtimeSyncStatus === 'ready' || realtimeSyncStatus === 'idle');

const reasonOf = (error: unknown, otherwise: string) =>
  error instanceof OrvoRequestError && error.status === 404 ? texts.tooOld : otherwise;

/** Whether the computer may sleep. It keeps the choice itself, so there is nothing to see without it. */
export function PowerSection() {
  return useApp((state) => state.connectionState === 'connected') && <SleepChoice />;
}

function SleepChoice() {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const readable = useApp(canRead);
  const getPcPowerMode = useApp((state) => state.getPcPowerMode);
  const setPcPowerMode = useApp((state) => state.setPcPowerMode);
  /** What the computer has said or taken. */
  const [kept, setKept] = useState<Mode | null>(null);
  const [chosen, setChosen] = useState<Mode | null>(null);
  const [supported, setSupported] = useState(true);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    if (!readable) return undefined;
    let left = false;
    getPcPowerMode().then(
      (power) => {
        if (left) return;
        setKept(power.mode);
        setChosen(power.mode);
        setSupported(power.supported);
        setError(null);
      },
      (failure: unknown) => {
        if (!left) setError(reasonOf(failure, texts.notRead));
      },
    );
    return () => {
      left = true;
    };
  }, [readable, getPcPowerMode]);

  const choose = async (mode: Mode) => {
    if (mode === chosen) return;
    setChosen(mode);
    setError(null);
    try {
      await setPcPowerMode(mode);
      setKept(mode);
    } catch (failure) {
      // Another choice may have been made meanwhile.
      setChosen((now) => (now === mode ? (kept ?? 'default') : now));
      setError(reasonOf(failure, texts.notSet));
    }
  };

  return (
    <>
      <SectionTitle title={texts.section} />
      <RowGroup>
        <View role="radiogroup" aria-label={texts.section}>
          {texts.modes.map(({ value, ...mode }, place) => (
            <ChoiceRow
              key={value}
              {...mode}
              first={place === 0}
              chosen={value === chosen}
              disabled={!supported}
              onChoose={() => void choose(value)}
            />
          ))}
        </View>
        {!supported && (
          <View style={styles.note}>
            <Icon name="info" size={16} color={colors.text2} />
            <Text variant="caption" tone="quiet" style={styles.words}>
              {texts.unsupported}
            </Text>
          </View>
        )}
        {error !== null && (
          <View role="alert" style={styles.note}>
            <Icon name="alert-circle" size={16} color={ink.danger} />
            <Text variant="caption" tone="danger" style={styles.words}>
              {error}
            </Text>
          </View>
        )}
      </RowGroup>
    </>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  note: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  words: { flex: 1 },
}));
