// What the store says of an app, and what can be done with it.
import type { ExtItem, MarketItem } from '../../control-plane/clients/model/mini-app-records';

type StoreAction = 'busy' | 'open' | 'installed' | 'install';

export function actionFor(row: MarketItem, own: ExtItem | undefined, installing: boolean): StoreAction {
  if (installing) return 'busy';
  if (own?.hasMobileUi === true) return 'open';
  return row.installed ? 'installed' : 'install';
}

export const hasMobileTag = ({ tags }: Pick<MarketItem, 'tags'>): boolean => tags.some((tag) => tag.trim().toLowerCase() === 'mobile');

interface Discovered {
  readonly featured: readonly MarketItem[];
  readonly fresh: readonly MarketItem[];
  readonly monthly: readonly MarketItem[];
}

/** What the market recommends, each app once, where it stands first. */
export function flattenDiscover({ featured, fresh, monthly }: Discovered): readonly MarketItem[] {
  const rows = [...featured, ...fresh, ...monthly];
  return rows.filter(({ id }, at) => rows.findIndex((other) => other.id === id) === at);
}
