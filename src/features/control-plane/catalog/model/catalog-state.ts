import { createOwnedSlice } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';
import type { RuntimeData } from '../../core/state';
import { type Guard, layerChange } from '../../core/state-domain';
import { NO_HOME_DEFAULT } from './home-default';

/** Before the computer has said what it offers. */
export const NOTHING_OFFERED = {
  agentCatalog: null,
  catalogContents: null,
  homeDefault: NO_HOME_DEFAULT,
  apps: [],
  computerApps: null,
  appMenu: null,
  outdatedApps: new Set<string>(),
  installingApps: new Set<string>(),
  appIcons: {},
} satisfies Partial<RuntimeData>;

/** What the chosen computer offers, with what new sessions start, its mini apps, and which of them the account likes best. */
export function createCatalogState() {
  const slice = createOwnedSlice({
    name: 'catalog',
    fields: DOMAIN_FIELDS.catalog,
    resets: ['account', 'pc'],
    reset: (resets) => ({
      ...(layerChange(resets, 'pc') && NOTHING_OFFERED),
      ...(layerChange(resets, 'account') && { favorites: null }),
    }),
  });
  return {
    ...slice,
    bumpVersion: (guard?: Guard) => slice.update(({ extCatalogVersion }) => ({ extCatalogVersion: extCatalogVersion + 1 }), guard),
  };
}
