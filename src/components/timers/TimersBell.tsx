import { useState } from 'react';
import { abortError } from '../../../lib/coded-error';
import { canStartAutomaticRead } from '../../features/control-plane/connection/model/how-connected';
import { BellButton } from '../home/BellButton';
import { homeTexts } from '../home/texts';
import { useRead } from '../page-work/use-read';
import { useOrvoStore, useCore } from '../shell/app-core';
import { chosenComputerOf } from '../shell/chosen-computer';
import { lazyPart } from '../shell/lazy-part';
import { useFocusedForeground } from '../shell/use-focused-foreground';

export const TimerList = lazyPart(() => import('./TimerList'));

/** How many tasks the computer does by the clock, and the way to them. Without the computer there is no bell. */
export function TimersBell() {
  return <OfComputer key={useOrvoStore(chosenComputerOf)} />;
}

function OfComputer() {
  const { store } = useCore();
  const listTimers = useOrvoStore((state) => state.listTimers);
  const isConnected = useOrvoStore((state) => state.connectionState === 'connected');
  const isReady = useOrvoStore(canStartAutomaticRead);
  const wanted = useFocusedForeground() && isReady;
  const { data: timers, error } = useRead(async () => {
    // What people wait for has come first meanwhile.
    if (!canStartAutomaticRead(store.getState())) throw abortError('computer_busy');
    return listTimers();
  }, wanted);
  const [open, setOpen] = useState(false);
  if (!isConnected) return null;
  const count = timers?.length ?? 0;
  return (
    <>
      <BellButton
        icon="clock"
        label={homeTexts.timers(count)}
        count={count === 0 ? '' : String(count)}
        onPress={() => {
          setOpen(true);
        }}
      />
      {open && (
        <TimerList
          timers={timers}
          hasFailed={error !== null}
          onClose={() => {
            setOpen(false);
          }}
        />
      )}
    </>
  );
}
