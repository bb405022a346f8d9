// Whatever waits, listens or looks again later for the chosen computer. It ends with the computer, not with an opened session.

type Release = () => void;

export interface Link {
  /** Aborts as soon as another computer or account takes over. */
  signal(): AbortSignal;
  schedule(run: () => void, ms: number): Release;
  own(release: Release): Release;
  /** What is still held: all 0 once the link has ended. */
  counts(): { readonly timers: number; readonly subscriptions: number; readonly leases: number };
}
