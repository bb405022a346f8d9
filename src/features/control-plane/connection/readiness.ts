// Says what an attempt to connect has proven so far: shown, reachable, current, used. It only looks, and never fails.

export interface Readiness {
  note(evidence: 'local-frame' | 'reply' | 'event' | 'facts' | 'operation'): void;
}
