import { defaultCapabilities } from '../../features/control-plane/runtime/capabilities';
import { useOrvoStore } from '../../features/control-plane/runtime/store';
import type { DisplayReadRequest } from '../../features/control-plane/storage/display/display-read-repository';
import { isBalance, type Balance } from '../../features/control-plane/storage/model/display-payloads';
import { useDisplayRead } from '../shell/use-display-read';
import { useFocusedForeground } from '../shell/use-focused-foreground';

/** Stale from the beginning, so that each visit asks anew. */
const points: DisplayReadRequest<Balance> = {
  scope: 'cloud',
  domain: 'balance',
  key: 'points',
  ttlMs: 0,
  validate: isBalance,
  fetch: () => {
    const { runtimeConfig, accountAccessToken } = useOrvoStore.getState();
    return defaultCapabilities().accountClient.getPointBalance(runtimeConfig.accountBaseUrl, accountAccessToken ?? '');
  },
};

/** The user's credits: the saved number at once, the present one soon after. */
export function useBalance(): { readonly balance: number | null; readonly failed: boolean } {
  const hasToken = useOrvoStore((state) => Boolean(state.accountAccessToken));
  const { data, error } = useDisplayRead(points, useFocusedForeground() && hasToken);
  return { balance: data?.balance ?? null, failed: error !== null };
}
