// One call as the diagnostics show it.
import { fieldsOf } from '../../../../../lib/json';

/** A data channel, the local network, the cloud server's tunnel to the computer, or a cloud service itself. */
export type RouteLabel = 'dc' | 'lan' | 'tunnel' | 'cloud';

export interface RequestMetric {
  /** Milliseconds since the Unix epoch. */
  readonly at: number;
  readonly path: string;
  readonly ms: number;
  /** Of the reply. */
  readonly bytes: number;
  readonly status: number | null;
  readonly error: string | null;
  /** The roads in the order in which they were tried. */
  readonly routes: readonly RouteLabel[];
  /** Why the data channel was left or passed over. */
  readonly fallback?: string;
  /** What the answer says of its own success. */
  readonly businessOk?: boolean;
}

const MAX_PATH = 64;

/** The end of a path, which tells calls apart. People share these lines, so a proof that opens an asset is not among them. */
export function shownPath(path: string): string {
  return path.replace(/([?&]readerProof=)[^&]*/g, '$1…').slice(-MAX_PATH);
}

export function businessOkOf(reply: unknown): boolean | undefined {
  const { success, ok } = fieldsOf(reply);
  if (typeof success === 'boolean') return success;
  return typeof ok === 'boolean' ? ok : undefined;
}
