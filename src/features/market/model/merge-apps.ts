// One list of what the computer has and what its market offers, for whoever names, judges or opens an app.
import { present } from '../../../../lib/json';
import { keepSame } from '../../../../lib/keep-same';
import { sameFact } from '../../../../lib/same-fact';
import type { ExtItem, MarketItem, MobileApp } from '../../control-plane/clients/model/mini-app-records';

/** Apps that were listed before keep their places; those that neither the computer nor the market has any more are gone. */
export function mergeApps(before: readonly MobileApp[], market: readonly MarketItem[], computer: readonly ExtItem[]): readonly MobileApp[] {
  const offered = new Map(market.map((item) => [item.id, item]));
  const installed = new Map(computer.map((item) => [item.id, item]));
  const known = new Map(before.map((app) => [app.id, app]));
  const ids = new Set([...known.keys(), ...offered.keys(), ...installed.keys()]);
  const rows = [...ids].flatMap((id) => {
    const row = merged(offered.get(id), installed.get(id));
    const old = known.get(id);
    return row === null ? [] : old !== undefined && sameFact(old, row) ? old : row;
  });
  return keepSame(before, rows);
}

function merged(offer: MarketItem | undefined, own: ExtItem | undefined): MobileApp | null {
  if (own === undefined) return offer === undefined ? null : { ...offer, installed: false };
  const { id, name, version, description, status, hasMobileUi, visibility = offer?.visibility } = own;
  const unlisted = { id, version, description, tags: [], iconUrl: '', downloads: 0, localVersion: version };
  return { ...unlisted, ...offer, name, installed: true, status, hasMobileUi, ...present({ visibility }) };
}
