import { useState } from 'react';
import { View } from 'react-native';
import { createSerialQueue } from '../../../lib/serial-queue';
import { OrvoRequestError } from '../../features/control-plane/clients/model/request-errors';
import { canStartAutomaticRead } from '../../features/control-plane/connection/model/how-connected';
import { failureSentence } from '../../features/control-plane/core/failure-text';
import { makeStyles } from '../../theme/make-styles';
import { useReach } from '../page-work/use-reach';
import { useRead, type Reading } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { ChoiceRow } from '../ui/rows/ChoiceRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { RowNote } from '../ui/rows/RowNote';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { sleepTexts as texts } from './texts';

type Mode = (typeof texts.modes)[number]['value'];

const reasonOf = (error: unknown, otherwise: string) =>
  error instanceof OrvoRequestError && error.status === 404 ? texts.tooOld : otherwise;

/** Whether the computer may sleep. It keeps the choice itself, so there is nothing to see without it. */
export function PowerSection() {
  return useReach() !== 'away' && <SleepChoice />;
}

interface Power {
  /** As the user wants it. */
  readonly mode: Mode;
  /** As the computer has it. */
  readonly kept: Mode;
  readonly supported: boolean;
  /** Choices that are on their way to it. */
  readonly underWay: number;
  /** Why it did not take the last one. */
  readonly failure: string | null;
}

const unread: Power = { mode: 'default', kept: 'default', supported: true, underWay: 0, failure: null };

/** A choice shows at once. */
function useChoice({ change, data, error }: Reading<Power>) {
  const setPcPowerMode = useOrvoStore((state) => state.setPcPowerMode);
  // The computer keeps what comes last, so that has to be what was chosen last.
  const [writes] = useState(createSerialQueue);
  /** Why a read has failed that the user has answered by choosing. */
  const [answered, setAnswered] = useState<unknown>(null);
  const choose = async (mode: Mode) => {
    setAnswered(error);
    change(({ data }) => ({ ...(data ?? unread), mode, underWay: (data?.underWay ?? 0) + 1, failure: null }));
    try {
      await writes.run(() => setPcPowerMode(mode));
      change(({ data }) => data && { ...data, kept: mode, underWay: data.underWay - 1, failure: null });
    } catch (error) {
      const failure = reasonOf(error, failureSentence(error, texts.notSet));
      change(({ data }) => data && { ...data, mode: data.underWay > 1 ? data.mode : data.kept, underWay: data.underWay - 1, failure });
    }
  };
  const isTold = error !== null && error !== answered;
  return { choose, problem: data?.failure ?? (isTold ? reasonOf(error, texts.notRead) : null) };
}

function SleepChoice() {
  const styles = useStyles();
  const readable = useOrvoStore(canStartAutomaticRead);
  const getPcPowerMode = useOrvoStore((state) => state.getPcPowerMode);
  const reading = useRead<Power>(async (_signal, shown) => {
    const power = await getPcPowerMode();
    return shown !== null && shown.underWay > 0 ? shown : { ...power, kept: power.mode, underWay: 0, failure: null };
  }, readable);
  const { data } = reading;
  const { choose, problem } = useChoice(reading);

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
              chosen={value === data?.mode}
              disabled={data?.supported === false}
              onChoose={() => {
                if (value !== data?.mode) void choose(value);
              }}
            />
          ))}
        </View>
        {data?.supported === false && <RowNote icon="info" text={texts.unsupported} style={styles.note} />}
        {problem !== null && <RowNote isTrouble icon="alert-circle" text={problem} style={styles.note} />}
      </RowGroup>
    </>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  note: {
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
}));
