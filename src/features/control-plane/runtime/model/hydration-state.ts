import { createOwnedSlice } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';
import type { Guard } from '../../core/state-domain';

/** Whether saved data is on screen yet. Within one generation it never leaves again. */
export function createHydrationState() {
  const { registration, update } = createOwnedSlice({ name: 'hydration', fields: DOMAIN_FIELDS.hydration });
  return {
    registration,
    begin: (guard?: Guard) => update(() => ({ hydrationError: null }), guard),
    ready: (guard?: Guard) => update(() => ({ hydrated: true }), guard),
    failed: (hydrationError: string, guard?: Guard) => update(() => ({ hydrationError }), guard),
  };
}
