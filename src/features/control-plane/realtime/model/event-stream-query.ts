import type { ProtocolProfile } from '../../core/owner-keys';
import type { ResumePoint } from './realtime-frame';

export const EVENT_STREAM_PATH = '/agent/events';

interface EventStreamOptions {
  readonly profile?: ProtocolProfile;
  /** The session whose messages come whole. */
  readonly activeSessionId?: string;
}

/** What the engine is asked for when a stream is opened; the same on every road to it. */
export function eventStreamQuery(resume?: ResumePoint, { profile = 'mobile-slim', activeSessionId }: EventStreamOptions = {}): string {
  return [
    `profile=${profile}`,
    ...(resume === undefined ? [] : [`lastSeq=${resume.lastSeq}`, `boot=${encodeURIComponent(resume.boot)}`]),
    ...(profile === 'mobile-sync-v1' ? ['workspace=all'] : []),
    ...(activeSessionId === undefined ? [] : [`activeSessionId=${encodeURIComponent(activeSessionId)}`]),
  ].join('&');
}
