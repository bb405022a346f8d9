import { useEffect, useEffectEvent } from 'react';
import { BackHandler } from 'react-native';
import type { GoBeyondLoad, UseBackButton } from './port';

export const useBackButton: UseBackButton = (onBack) => {
  const take = useEffectEvent(() => onBack?.());
  const taken = onBack !== undefined;
  useEffect(() => {
    if (!taken) return undefined;
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
      take();
      return true;
    });
    return () => {
      subscription.remove();
    };
  }, [taken]);
};

export const goBeyondLoad: GoBeyondLoad = () => false;

/** For a page that nothing lies behind. */
export const leaveApp: (() => void) | undefined = () => {
  BackHandler.exitApp();
};
