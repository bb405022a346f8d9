export type SendPriority = 'control' | 'interactive' | 'bulk';

interface OutgoingFrame {
  readonly type?: string;
  readonly action?: string;
  readonly path?: string;
}

const ABORT = /^\/agent\/sessions\/[^/]+(?:\/subagents\/[^/]+)?\/abort$/;
const BULK = /^\/agent\/(?:asset|apps?|file|preview|upload)(?:\/|$)/;

/** How urgent a frame of the data channel is: a cancel must never wait behind an upload. */
export function dcSendPriority({ type, action, path = '' }: OutgoingFrame): SendPriority {
  if (type === 'cancel' || action === 'rtc_commit') return 'control';
  if (type === 'request_chunk') return 'bulk';
  if (type === 'request' && (path === '/agent/health' || ABORT.test(path))) return 'control';
  return BULK.test(path) ? 'bulk' : 'interactive';
}
