// What the store says of an app, and what can be done with it.
import type { ExtItem, MarketItem } from '../../control-plane/clients/model/mini-app-records';

type StoreAction = 'busy' | 'open' | 'installed' | 'install';

/** `own`: the app as the computer has it, null for none. Only while the computer has said nothing does the market's older word count. */
export function actionFor(row: MarketItem, own: ExtItem | null | undefined, installing: boolean): StoreAction {
  if (installing) return 'busy';
  if (own?.hasMobileUi === true) return 'open';
  const isInstalled = own === undefined ? row.installed : own !== null;
  return isInstalled ? 'installed' : 'install';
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
