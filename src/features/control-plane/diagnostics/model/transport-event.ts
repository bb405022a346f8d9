// One line of the link's history: what happened between the phone and the computer.

export type TransportEventKind =
  | 'netinfo'
  | 'lan-probe'
  | 'ticket'
  | 'signal'
  | 'dc'
  | 'stream'
  | 'mode'
  | 'probe'
  | 'conn'
  | 'ask'
  | 'app';

/** How many are kept. */
export const MAX_TRANSPORT_EVENTS = 60;

export interface TransportEvent {
  /** Wall time of the latest occurrence. */
  readonly at: number;
  readonly kind: TransportEventKind;
  /** Null where nothing succeeded or failed. */
  readonly ok: boolean | null;
  readonly detail: string;
  /** How often it occurred in a row; absent for once. */
  readonly count?: number;
}

/** What belongs to the link itself. */
export const EVENT_KIND_LABELS = {
  netinfo: '切网',
  'lan-probe': '局域网探测',
  ticket: '取票',
  signal: '信令',
  dc: '数据通道',
  stream: '实时流',
  mode: '方式迁移',
  probe: '延迟探测',
  conn: '连接',
  ask: '问答',
} as const;

const labels: Readonly<Record<TransportEventKind, string>> = { ...EVENT_KIND_LABELS, app: '应用' };

export function formatTransportEvent({ at, kind, ok, detail, count = 1 }: TransportEvent): string {
  const time = new Date(at).toISOString().slice(5, 19).replace('T', ' ');
  const mark = ok === null ? '·' : ok ? 'v' : 'x';
  return `${time} ${mark} ${labels[kind]} ${detail}${count > 1 ? ` ×${count}` : ''}`;
}
