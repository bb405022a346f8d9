// How much the relay still carries today for this account: asked for, reserved before a file goes, given back when it was not used.
//
// Without a link service there is no allowance, and no file of medium size goes over a relay.
import { messageOf, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, parseJson } from '../../../../lib/json';
import { createListeners } from '../../../../lib/listeners';
import { RequestBudget } from '../../../../lib/request-budget';
import { linkOrigin, type LinkGrant } from '../connection/model/link-address';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import { refusedSnapshot, relayLimitText, relayQuotaSnapshot, type RelayQuotaFacts, type RelayQuotaSnapshot } from './model/relay-facts';

interface Binding {
  readonly origin: string;
  /** Renewed now and then. */
  grant: LinkGrant;
  readonly life: AbortController;
}

/** An upload that failed after its allowance was reserved. */
export class MediumRelayUploadInterrupted extends Error {
  readonly reservationId: string;
  /** The link service has it back. */
  readonly released: boolean;

  constructor(reservationId: string, released: boolean, cause: unknown) {
    super(messageOf(cause), { cause });
    this.reservationId = reservationId;
    this.released = released;
  }
}

const ASK_MS = 3000;
const SEND_MS = 30_000;

export function createRelayQuotaStatus({ calls, clock, own }: Core) {
  const changed = createListeners<void>();
  let binding: Binding | null = null;
  let snapshot: RelayQuotaSnapshot | null = null;
  let stopExpiry = () => undefined as void;
  let begun = 0;
  /** The newest question whose answer was shown. */
  let shown = 0;
  const words = () => deviceCopy().attachments;

  const isGood = (bound: Binding | null): bound is Binding =>
    bound !== null && bound === binding && bound.grant.isCurrent() && bound.grant.expiresAt > clock.wall();
  const publish = (next: RelayQuotaSnapshot | null) => {
    stopExpiry();
    snapshot = next;
    if (next !== null)
      stopExpiry = clock.schedule(
        () => {
          if (snapshot === next) publish(null);
        },
        Math.max(0, next.until - clock.wall()),
      );
    changed.tell();
  };
  /** A slow answer never takes the place of a newer one. */
  const show = (next: RelayQuotaSnapshot | null, bound: Binding, order: number) => {
    if (next === null || !isGood(bound) || order < shown) return;
    shown = order;
    publish(next);
  };

  const ask = async ({ origin, grant }: Readonly<Binding>, name: string, input?: object, signal?: AbortSignal) => {
    const headers = { Authorization: `Bearer ${grant.token}`, ...(input && { 'Content-Type': 'application/json' }) };
    const body = input && JSON.stringify(input);
    const options = { method: input === undefined ? 'GET' : 'POST', headers, body, refuseRedirects: true, signal };
    const { status, text } = await calls.cloud.boundedFetch(`${origin}/link/v1/relay-quota/${name}`, options, ASK_MS);
    return { status, data: fieldsOf(parseJson(text)) };
  };

  const refresh = async (signal?: AbortSignal): Promise<void> => {
    const bound = binding;
    if (!isGood(bound) || signal?.aborted === true) return;
    const order = ++begun;
    const budget = new RequestBudget(clock, ASK_MS, [signal, bound.life.signal]);
    try {
      const { status, data } = await ask(bound, 'status', undefined, budget.signal);
      if (status >= 200 && status < 300 && !budget.signal.aborted) show(relayQuotaSnapshot(data, clock.wall()), bound, order);
    } catch {
      // What was known before holds until its time.
    } finally {
      budget.dispose();
    }
  };

  const release = async (reservationId: string, bound = binding): Promise<boolean> => {
    if (!isGood(bound)) return false;
    const reply = await ask(bound, 'release', { reservationId }).catch(() => null);
    if (!isGood(bound) || reply?.status !== 200 || reply.data['released'] !== true) return false;
    await refresh(bound.life.signal);
    return true;
  };

  const clear = () => {
    binding?.life.abort();
    binding = null;
    begun++;
    publish(null);
  };
  own(clear);

  return {
    clear,
    bind(linkUrl: string, grant: LinkGrant): void {
      const origin = linkOrigin(linkUrl);
      // An upload that is under way goes on with the new one.
      if (binding !== null && binding.origin === origin && binding.grant.isCurrent()) {
        binding.grant = grant;
        return;
      }
      clear();
      if (origin !== null) binding = { origin, grant, life: new AbortController() };
    },
    /** Null while nothing certain is known. */
    getRelayQuotaFacts: (): RelayQuotaFacts | null =>
      isGood(binding) && snapshot !== null && clock.wall() < snapshot.until ? snapshot.facts : null,
    subscribeRelayQuota: (listener: () => void) => changed.add(listener),
    /** Never fails. */
    refreshRelayQuota: refresh,
    release: (reservationId: string): Promise<boolean> => release(reservationId),

    /** Reserves, and runs the upload. Whatever goes wrong, the allowance is given back before anybody else may ask for money. */
    async send<T>(reservationId: string, bytes: number, signal: AbortSignal, upload: (signal: AbortSignal) => Promise<T>): Promise<T> {
      const bound = binding;
      if (!isGood(bound)) throw tellUser(words().quotaNotReady, { code: 'medium_quota' });
      const order = ++begun;
      const budget = new RequestBudget(clock, SEND_MS, [signal, bound.life.signal]);
      let isGranted = false;
      let mayBeReserved = true;
      try {
        const { status, data } = await ask(bound, 'reserve', { reservationId, bytes, direction: 'upload' }, budget.signal);
        mayBeReserved = status === 200 || status >= 500;
        if (status === 429) {
          const refused = refusedSnapshot(data, clock.wall());
          show(refused, bound, order);
          throw tellUser(relayLimitText(refused.facts, clock.wall()), {
            code: refused.facts.congestion === undefined ? 'medium_quota' : 'relay_congested',
          });
        }
        if (status !== 200) throw tellUser(words().quotaReservationFailed, { code: 'medium_quota' });
        const { id, bytes: reserved } = fieldsOf(data['reservation']);
        if (id !== reservationId || reserved !== bytes || !isGood(bound))
          throw tellUser(words().quotaReservationFailed, { code: 'relay_reservation_mismatch' });
        show(relayQuotaSnapshot(data['status'], clock.wall()), bound, order);
        isGranted = true;
        const result = await budget.run(() => upload(budget.signal));
        void refresh(bound.life.signal);
        return result;
      } catch (error) {
        const released = mayBeReserved && (await release(reservationId, bound));
        throw isGranted ? new MediumRelayUploadInterrupted(reservationId, released, error) : error;
      } finally {
        budget.dispose();
      }
    },
  };
}
