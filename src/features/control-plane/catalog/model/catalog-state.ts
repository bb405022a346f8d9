import { createOwnedSlice } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';
import type { Guard } from '../../core/state-domain';
import { NO_HOME_DEFAULT } from './home-default';

/** What the chosen computer offers, with what new sessions start, and its mini apps. */
export function createCatalogState() {
  const slice = createOwnedSlice({
    name: 'catalog',
    fields: DOMAIN_FIELDS.catalog,
    resets: ['pc'],
    reset: () => ({ agentCatalog: null, homeDefault: NO_HOME_DEFAULT, apps: [], computerApps: null, appMenu: null }),
  });
  return {
    ...slice,
    bumpVersion: (guard?: Guard) => slice.update(({ extCatalogVersion }) => ({ extCatalogVersion: extCatalogVersion + 1 }), guard),
  };
}
