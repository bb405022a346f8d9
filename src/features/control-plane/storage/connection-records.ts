// What is remembered of the link to the computer: tickets, credentials, counters and its history.
import type { Clock } from '../../../../lib/clock';
import { isRecord } from '../../../../lib/json';
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { TransportStats } from '../core/state';
import { MAX_TRANSPORT_EVENTS } from '../diagnostics/model/transport-event';
import type { TransportEvent } from '../diagnostics/model/transport-event';
import type { RawKeys } from './content-cache-store';
import { readStored } from './stored-json';

/** A ticket for the computer on the local network, for one account and computer. */
export interface LanSession {
  readonly scope: string;
  readonly ticket: string;
  readonly expiresAtMs: number;
}

export interface TurnCredentials {
  readonly urls?: readonly string[];
  readonly uris?: readonly string[];
  readonly nodes?: readonly unknown[];
  readonly username: string;
  readonly credential: string;
  readonly ttl: number;
}

export interface TurnSession {
  readonly scope: string;
  readonly creds: TurnCredentials;
  readonly expiresAtMs: number;
}

const keys = {
  lanSession: 'orvo.mobile.lan-session.v1',
  turnSession: 'orvo.mobile.turn-session.v1',
  lastAlive: 'orvo.mobile.last-alive',
  stats: 'orvo.mobile.transport-stats',
  events: 'control-plane.transport-log.v1',
} as const;

export function createConnectionRecords(store: RawKeys, clock: Pick<Clock, 'wall'>) {
  const turnSaves = createSerialQueue();

  const loadRunning = async (key: string) => {
    const session = await readStored(store, key);
    const running = isRecord(session) && typeof session['scope'] === 'string' && Number(session['expiresAtMs']) > clock.wall();
    return running ? session : null;
  };

  return {
    async loadLanSession(): Promise<LanSession | null> {
      const session = await loadRunning(keys.lanSession);
      return typeof session?.['ticket'] === 'string' ? (session as unknown as LanSession) : null;
    },
    saveLanSession: (session: LanSession | null) => store.write(keys.lanSession, JSON.stringify(session)),

    async loadTurnSession(): Promise<TurnSession | null> {
      const session = await loadRunning(keys.turnSession);
      return isTurnCredentials(session?.['creds']) ? (session as unknown as TurnSession) : null;
    },
    saveTurnSession: (session: TurnSession | null) =>
      turnSaves.run(() => (session === null ? store.delete(keys.turnSession) : store.write(keys.turnSession, JSON.stringify(session)))),

    async loadLastAlive(): Promise<number | null> {
      const at = Number(await store.read(keys.lastAlive));
      return Number.isFinite(at) && at > 0 ? at : null;
    },
    saveLastAlive: (at: number) => store.write(keys.lastAlive, String(at)),

    async loadTransportStats(): Promise<TransportStats> {
      const stored = await readStored(store, keys.stats);
      const count = (name: string) => (isRecord(stored) && Number(stored[name])) || 0;
      return {
        lanTry: count('lanTry'),
        lanOk: count('lanOk'),
        rtcTry: count('rtcTry'),
        rtcOk: count('rtcOk'),
        tunnelTry: count('tunnelTry'),
        tunnelOk: count('tunnelOk'),
      };
    },
    saveTransportStats: (stats: TransportStats) => store.write(keys.stats, JSON.stringify(stats)),

    async loadTransportEvents(): Promise<readonly TransportEvent[]> {
      const stored = await readStored(store, keys.events);
      return Array.isArray(stored) ? stored.filter(isTransportEvent).slice(0, MAX_TRANSPORT_EVENTS) : [];
    },
    saveTransportEvents: (events: readonly TransportEvent[]) =>
      store.write(keys.events, JSON.stringify(events.slice(0, MAX_TRANSPORT_EVENTS))),
  };
}

const isTransportEvent = (event: unknown): event is TransportEvent =>
  isRecord(event) && typeof event['at'] === 'number' && typeof event['kind'] === 'string' && typeof event['detail'] === 'string';

const isTurnCredentials = (creds: unknown) =>
  isRecord(creds) &&
  (Array.isArray(creds['urls']) || Array.isArray(creds['uris'])) &&
  typeof creds['username'] === 'string' &&
  typeof creds['credential'] === 'string';
