import { useState } from 'react';
import { messageOf } from '../../../lib/coded-error';
import { failureText } from '../../features/control-plane/core/failure-text';
import type { TrafficMatrix } from '../../features/control-plane/diagnostics/model/traffic-accumulator';
import { locale } from '../../platform/locale';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { Text } from '../ui/Text';
import { LongButton } from './LongButton';
import { trafficTexts as texts } from './page-texts';
import { egressText } from './traffic-view';

const timeOfDay = (at: number) => new Date(at).toLocaleTimeString(locale.current());

/** What the computer has sent, beside what has arrived. */
export function EgressCompare({ matrix }: { readonly matrix: TrafficMatrix }) {
  const readComputer = useOrvoStore((state) => state.readComputer);
  const { busy, press } = usePress();
  const [outcome, setOutcome] = useState<string | null>(null);
  const compare = () =>
    press('compare', () => readComputer((calls) => calls.getSseEgress()), {
      done(reply) {
        setOutcome(egressText(reply, matrix, timeOfDay));
      },
      failed(error) {
        setOutcome(texts.notCompared(failureText(error, messageOf(error))));
      },
    });
  return (
    <>
      <LongButton label={busy === null ? texts.compare : texts.comparing} disabled={busy !== null} onPress={() => void compare()} />
      {outcome !== null && <Text variant="caption">{outcome}</Text>}
    </>
  );
}
