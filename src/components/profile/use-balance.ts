import { useMemo } from 'react';
import type { DisplayReadRequest } from '../../features/control-plane/storage/display/display-read-repository';
import { isBalance, type Balance } from '../../features/control-plane/storage/model/display-payloads';
import { useDisplayRead } from '../page-work/use-display-read';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';

/** The user's credits: the saved number at once, the present one soon after. */
export function useBalance(): { readonly balance: number | null; readonly failed: boolean } {
  const ask = useOrvoStore((state) => state.askAccount);
  const points = useMemo(
    (): DisplayReadRequest<Balance> => ({
      scope: 'cloud',
      domain: 'balance',
      key: 'points',
      // Stale from the beginning, so that each visit asks anew.
      ttlMs: 0,
      validate: isBalance,
      fetch: () => ask((calls) => calls.getPointBalance()),
    }),
    [ask],
  );
  const hasToken = useOrvoStore((state) => Boolean(state.accountAccessToken));
  const { data, error } = useDisplayRead(points, useFocusedForeground() && hasToken);
  return { balance: data?.balance ?? null, failed: error !== null };
}
