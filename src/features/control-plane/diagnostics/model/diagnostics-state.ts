import { createOwnedSlice } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';

/** The counters of ways to the computer and the last latency probe. They belong to the phone: no owner resets them. */
export const createDiagnosticsState = () =>
  createOwnedSlice({ name: 'diagnostics', fields: DOMAIN_FIELDS.diagnostics, reads: ['transportMode'] });
