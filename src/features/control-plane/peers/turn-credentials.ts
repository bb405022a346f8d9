// Credentials for the relays through which a phone and a computer reach each other when nothing else lets them. One set for the
// whole process, used again until shortly before it expires.
import type { Clock } from '../../../../lib/clock';
import { fieldsOf, isName, isText, listOf, numberOr } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import { sha256HexOfText } from '../../../../lib/sha256';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { TurnCredentials, TurnSession } from '../storage/connection-records';
import { postToCloud, type CloudAccess } from './cloud-access';

const TURN_FETCH_TIMEOUT_MS = 3000;
const DEFAULT_TTL_SECONDS = 600;
/** How long before its end a set is not used any more. */
const MARGIN_SECONDS = 30;

interface TurnDeps {
  readonly clock: Clock;
  readonly storage: { loadTurnSession(): Promise<TurnSession | null>; saveTurnSession(session: TurnSession | null): Promise<unknown> };
  readonly log: LogTransportEvent;
}

const scopeOf = ({ config, accountId, accessToken, phoneId }: CloudAccess) => {
  const identity = accountId === null ? ['session', sha256HexOfText(accessToken)] : ['account', accountId];
  return JSON.stringify([config.environment, config.accountBaseUrl, config.serverBaseUrl, identity, phoneId, config.deviceId]);
};

export function createTurnCredentials({ clock, storage, log }: TurnDeps) {
  /** Undefined until the saved one has been read. */
  let session: TurnSession | null | undefined;
  let forgotten = 0;

  return {
    /** Null when there are none in time: a connection then goes on without relays. */
    async fetchTurnCredentials(access: CloudAccess, budget: RequestBudget): Promise<TurnCredentials | null> {
      const before = forgotten;
      const scope = scopeOf(access);
      if (session === undefined) {
        const saved = await budget.run(() => storage.loadTurnSession().catch(() => null));
        if (forgotten !== before) return null;
        session ??= saved;
      }
      if (session?.scope === scope && session.expiresAtMs > clock.wall()) return session.creds;
      const limit = Math.min(TURN_FETCH_TIMEOUT_MS, budget.remaining());
      const ask = { device_id: access.config.deviceId };
      const reply = await postToCloud(access, '/api/v1/mobile/rtc/turn-credentials', ask, limit, budget).catch(() => undefined);
      const creds = reply?.ok === true ? credentialsIn(reply.body) : null;
      if (creds === null || forgotten !== before) return null;
      session = { scope, creds, expiresAtMs: clock.wall() + Math.max(0, creds.ttl - MARGIN_SECONDS) * 1000 };
      storage.saveTurnSession(session).catch(() => {
        log('dc', '中继票据缓存未保存', false);
      });
      return creds;
    },
    /** For a phone that the computer has shut out. */
    forgetTurnCredentials(): void {
      forgotten++;
      session = null;
      storage.saveTurnSession(null).catch(() => {
        log('dc', '中继票据缓存清理失败', false);
      });
    },
  };
}
export type TurnCredentialsCache = ReturnType<typeof createTurnCredentials>;

/** The relays' addresses: the newer form wins. */
export const effectiveTurnUrls = ({ uris = [], urls = [] }: TurnCredentials): readonly string[] => (uris.length > 0 ? uris : urls);

function credentialsIn(body: unknown): TurnCredentials | null {
  const { uris, urls, nodes, username, credential, ttl } = fieldsOf(body);
  const named = { uris: listOf(uris).filter(isName), urls: listOf(urls).filter(isName) };
  if (effectiveTurnUrls({ ...named, username: '', credential: '', ttl: 0 }).length === 0 || !isText(username) || !isText(credential))
    return null;
  const newer = named.uris.length > 0 ? { uris: named.uris, ...(Array.isArray(nodes) ? { nodes: nodes as readonly unknown[] } : {}) } : {};
  return { urls: named.urls, ...newer, username, credential, ttl: numberOr(ttl, DEFAULT_TTL_SECONDS) };
}
