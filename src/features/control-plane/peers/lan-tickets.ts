// The ticket that opens a computer in the home network, and its offers of a direct line. One for the whole process: it outlasts
// generations and restarts, and everybody who needs it at the same time waits for the same request.
import type { Clock } from '../../../../lib/clock';
import { messageOf } from '../../../../lib/coded-error';
import { fieldsOf, isNumber, textOr, trimmedOf } from '../../../../lib/json';
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../../lib/request-budget';
import { createSerialQueue } from '../../../../lib/serial-queue';
import { sha256HexOfText } from '../../../../lib/sha256';
import { createSingleFlight } from '../../../../lib/single-flight';
import type { CloudTransport } from '../clients/cloud-transport';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { LanSession } from '../storage/connection-records';
import { computerPath, postToCloud, type CloudAccess } from './cloud-access';
import { refusesTicket } from './model/signal-reply';

const REQUEST_LIMIT_MS = 4000;
/** With less time left a ticket is not used again. */
const LEAST_LEFT_MS = 60_000;
/** How long a renewed ticket is taken to be good. */
const RENEWED_TICKET_MS = 82_800_000;

type LanTicket = Pick<LanSession, 'ticket' | 'expiresAtMs'>;

interface LanTicketsDeps {
  readonly clock: Clock;
  readonly storage: { loadLanSession(): Promise<LanSession | null>; saveLanSession(session: LanSession | null): Promise<unknown> };
  readonly log: LogTransportEvent;
}

/** For whom tickets are asked now. What was begun in an earlier episode changes nothing any more. */
interface Episode {
  readonly scope: string;
  readonly forgotten: AbortController;
}

const beginEpisode = (scope: string, forgotten = new AbortController()): Episode => ({ scope, forgotten });

export function createLanTickets({ clock, storage, log }: LanTicketsDeps) {
  let episode = beginEpisode('');
  /** Undefined until the saved one has been read. */
  let session: LanSession | null | undefined;
  const loads = createSingleFlight<AbortController>();
  const issues = createSingleFlight<Episode>({ abortWhenLeft: true });
  const saves = createSerialQueue();

  const save = (next: LanSession | null) => {
    session = next;
    void saves.run(async () => {
      // A newer one is in the queue already.
      if (session !== next) return;
      await storage.saveLanSession(next).catch(() => {
        log('probe', 'LAN 票缓存写入未完成', false);
      });
    });
  };

  const refused = (ticket: string) => {
    if (session?.ticket === ticket) save(null);
  };

  const load = async (): Promise<void> => {
    const { forgotten } = episode;
    if (session !== undefined) return;
    await loads.join(forgotten, async () => {
      const saved = await storage.loadLanSession();
      if (episode.forgotten === forgotten) session ??= saved;
    });
  };

  const budgetFor = (limitMs: number, signals: readonly (AbortSignal | undefined)[], parent?: RequestBudget) =>
    parent?.child(signals, limitMs) ?? new RequestBudget(clock, limitMs, signals);

  /** Asks the computer through the cloud. Belongs to no single caller. */
  async function issueLanTicket(access: CloudAccess, own: Episode, left: AbortSignal): Promise<LanSession | null> {
    const budget = budgetFor(DEFAULT_REQUEST_TIMEOUT_MS, [left, own.forgotten.signal]);
    try {
      const path = computerPath(access, '/agent/auth/lan/ticket');
      const { ok, status, body } = await postToCloud(access, path, { device_id: access.phoneId }, REQUEST_LIMIT_MS, budget);
      if (!ok) log('ticket', `LAN/P2P 取票失败 HTTP ${status}`, false);
      const { access_token: token, expires_in: seconds } = fieldsOf(ok ? body : undefined);
      const ticket = trimmedOf(token);
      if (ticket === '' || !isNumber(seconds) || seconds <= 0 || budget.signal.aborted) return null;
      const issued = { scope: own.scope, ticket, expiresAtMs: clock.wall() + seconds * 1000 };
      if (episode === own) save(issued);
      return issued;
    } catch (error) {
      if (!budget.signal.aborted) log('ticket', `LAN/P2P 取票失败 ${messageOf(error)}`, false);
      return null;
    } finally {
      budget.dispose();
    }
  }

  return {
    /** Reads the saved ticket, so that the first connection need not wait for it. */
    primeLanSession: load,

    /** Null when there is none in time, or when tickets are asked for somebody else by then. */
    async fetchLanTicket(access: CloudAccess, signal?: AbortSignal, parent?: RequestBudget): Promise<LanTicket | null> {
      const { config, accountId, accessToken, phoneId } = access;
      const scope = [config.serverBaseUrl, config.deviceId, phoneId, accountId ?? sha256HexOfText(accessToken)].join('|');
      if (episode.scope !== scope) episode = beginEpisode(scope, episode.forgotten);
      const own = episode;
      let budget: RequestBudget | undefined;
      try {
        budget = budgetFor(DEFAULT_REQUEST_TIMEOUT_MS, [signal], parent);
        await budget.run(load);
        if (episode !== own) return null;
        if (session?.scope === scope && session.expiresAtMs > clock.wall() + LEAST_LEFT_MS) return session;
        const issued = await issues.join(own, (left) => issueLanTicket(access, own, left), budget.signal);
        if (episode !== own) return null;
        // The phone's clock may have been set since: the computer knows whether the last one has run out.
        return issued ?? (session?.scope === scope ? session : null);
      } catch {
        return null;
      } finally {
        budget?.dispose();
      }
    },

    /** The computer does not take this one any more: whoever needs a ticket next gets a new one. */
    refused,

    /** The computer at this address exchanges a ticket for a new one; null when it does not. */
    async renew(
      send: CloudTransport['boundedFetch'],
      lanBaseUrl: string,
      used: string,
      signal?: AbortSignal,
      parent?: RequestBudget,
    ): Promise<LanTicket | null> {
      const known = session;
      let budget: RequestBudget | undefined;
      try {
        budget = budgetFor(REQUEST_LIMIT_MS, [signal], parent);
        const request = { method: 'POST', headers: { Authorization: `Bearer ${used}` }, signal: budget.signal };
        const { status, text } = await send(`${lanBaseUrl}/agent/auth/lan/renew`, request, budget.remaining());
        if (refusesTicket(status)) refused(used);
        if (status < 200 || status > 299) return null;
        const ticket = textOr(fieldsOf(JSON.parse(text))['access_token'], '').trim();
        if (ticket === '') return null;
        const renewed = { ticket, expiresAtMs: clock.wall() + RENEWED_TICKET_MS };
        if (known?.ticket === used && session === known) save({ ...known, ...renewed });
        return renewed;
      } catch {
        return null;
      } finally {
        budget?.dispose();
      }
    },

    /** Forgets every ticket at once; the result ends the requests for them and clears what is saved. */
    detachLanTicket(): () => void {
      const { forgotten } = episode;
      episode = beginEpisode('');
      session = null;
      return () => {
        if (forgotten.signal.aborted) return;
        forgotten.abort();
        if (session === null) save(null);
      };
    },
  };
}
export type LanTickets = ReturnType<typeof createLanTickets>;
