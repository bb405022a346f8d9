// What the store says of an app, and what can be done with it.
import { codedError } from '../../../../lib/coded-error';
import type { ExtItem, MarketItem } from '../../control-plane/clients/model/mini-app-records';

type StoreAction = 'busy' | 'open' | 'installed' | 'install';

export function storeAction(row: MarketItem, own: ExtItem | undefined, installing: boolean): StoreAction {
  if (installing) return 'busy';
  if (own?.hasMobileUi === true) return 'open';
  return row.installed ? 'installed' : 'install';
}

export const isForPhones = ({ tags }: Pick<MarketItem, 'tags'>): boolean => tags.some((tag) => tag.trim().toLowerCase() === 'mobile');

interface Discovered {
  readonly ok: boolean;
  readonly featured: readonly MarketItem[];
  readonly fresh: readonly MarketItem[];
  readonly monthly: readonly MarketItem[];
}

/** What the market recommends, each app once, where it stands first. */
export function flattenDiscover({ ok, featured, fresh, monthly }: Discovered): readonly MarketItem[] {
  // Else a market that cannot be reached would be an empty one.
  if (!ok) throw codedError('market_unavailable');
  const rows = [...featured, ...fresh, ...monthly];
  return rows.filter(({ id }, at) => rows.findIndex((other) => other.id === id) === at);
}
