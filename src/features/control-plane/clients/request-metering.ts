// What calls report about their size and course. None of it ever throws into a call.
import type { RouteLabel } from './model/request-metric';

export interface TrafficSample {
  readonly transport: RouteLabel;
  readonly dir: 'up' | 'down';
  readonly category: string;
  readonly bytes: number;
  /** What a reply says; its beginning is kept of the largest. */
  readonly sampleHead?: string;
}

export interface TrafficRequest {
  readonly at: number;
  readonly path: string;
  /** Why the call was made. */
  readonly trigger: string;
  readonly transport: RouteLabel;
  readonly payloadBytes: number;
  readonly durationMs: number;
  readonly status: number | null;
  readonly ownerHash?: string;
  readonly cacheOutcome?: 'snapshot' | 'diff' | 'reset' | 'notModified';
  readonly contentVersion?: string;
}

export interface RequestMetering {
  recordTraffic(sample: TrafficSample): void;
  recordTrafficRequest(request: TrafficRequest): void;
  /** Names the owner of the requests without telling who it is. */
  trafficRequestOwner(): string | undefined;
  /** The category of an engine path that is given without "/agent". */
  classifyRestPath(path: string): string;
  reportGiantPayload(kind: string, category: string, bytes: number): void;
}
