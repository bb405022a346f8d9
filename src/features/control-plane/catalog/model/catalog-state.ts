import { createOwnedSlice } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';
import { type Guard, layerChange } from '../../core/state-domain';
import { NO_HOME_DEFAULT } from './home-default';

const ofComputer = {
  agentCatalog: null,
  catalogContents: null,
  homeDefault: NO_HOME_DEFAULT,
  apps: [],
  computerApps: null,
  appMenu: null,
  outdatedApps: new Set<string>(),
  installingApps: new Set<string>(),
  appIcons: {},
};

/** What the chosen computer offers, with what new sessions start, its mini apps, and which of them the account likes best. */
export function createCatalogState() {
  const slice = createOwnedSlice({
    name: 'catalog',
    fields: DOMAIN_FIELDS.catalog,
    resets: ['account', 'pc'],
    reset: (resets) => ({
      ...(layerChange(resets, 'pc') && ofComputer),
      ...(layerChange(resets, 'account') && { favorites: null }),
    }),
  });
  return {
    ...slice,
    bumpVersion: (guard?: Guard) => slice.update(({ extCatalogVersion }) => ({ extCatalogVersion: extCatalogVersion + 1 }), guard),
  };
}
