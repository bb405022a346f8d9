// The order in which the parts of a generation begin to work, wherever they are built.

export const START_ORDER = [
  'owner-tags',
  'unconfirmed-prompts',
  'token-refresh',
  'lan-transport',
  'start-stamp',
  'link-control',
  'direct-transport',
  'request-metrics',
  'app-state',
  'network',
  'link-telemetry',
  'pool-uploads',
] as const;
export type StartStep = (typeof START_ORDER)[number];

/** A passive generation shows saved data and leaves the phone and the network alone. */
export const skippedWhenPassive: readonly StartStep[] = ['app-state', 'network', 'link-telemetry', 'pool-uploads'];
