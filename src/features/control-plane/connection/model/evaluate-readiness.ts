// How far the app may go for the present computer: each layer is proven by evidence of its own, and a later one may come before
// an earlier one.

/** When each thing was first seen, on the monotonic clock. All of it belongs to one attempt, owner and open session. */
export interface ReadinessRecord {
  /** Saved content is on screen. */
  readonly 'local-frame'?: number;
  /** The computer's first answer, and its first event. */
  readonly reply?: number;
  readonly event?: number;
  /** Everything shown is known to be true. */
  readonly facts?: number;
  /** The first thing that the user did, whatever came of it. */
  readonly operation?: number;
}

export interface ReadinessLayers {
  readonly 'local-visible': number | undefined;
  readonly 'network-ready': number | undefined;
  readonly 'facts-ready': number | undefined;
  readonly 'first-operation': number | undefined;
}

/** From when on each layer has been true; undefined for one that is not. */
export const evaluateReadiness = ({ 'local-frame': shown, reply, event, facts, operation }: ReadinessRecord): ReadinessLayers => ({
  'local-visible': shown,
  'network-ready': reply === undefined || event === undefined ? undefined : Math.max(reply, event),
  'facts-ready': facts,
  'first-operation': operation,
});
