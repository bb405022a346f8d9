// How much of one account's chunked requests may be under way at once, over all of its channels.
import type { DcChunkCode } from './dc-chunk-format';

/**
 * The byte limit equals four requests of the largest size, 4 × 2_097_152.
 */
const DC_CHUNK_ACCOUNT_LIMITS = { maxRequestsPerAccount: 16, maxBytesPerAccount: 8_388_608 } as const;

interface Account {
  /** The bytes reserved for each request. */
  readonly requests: Map<string, number>;
  /**
   * Sum of the values in `requests`. Both must change together, or the account's room drifts.
   */
  bytes: number;
}

/**
 * A request passes through `begin`, then `reserve` for its bytes, `reassembled` once it is whole,
 * and `finish` at its end. `begin` has to come first, because `reserve` counts nothing for a
 * request it does not know.
 */
export class DcChunkAccountBudget {
  readonly #accounts = new Map<string, Account>();
  readonly #limits: { readonly [Limit in keyof typeof DC_CHUNK_ACCOUNT_LIMITS]: number };

  constructor(limits: { readonly [Limit in keyof typeof DC_CHUNK_ACCOUNT_LIMITS]: number } = DC_CHUNK_ACCOUNT_LIMITS) {
    this.#limits = limits;
  }

  begin(accountId: string, requestId: string): 'ok' | DcChunkCode {
    const { requests } = this.#state(accountId);
    // Beginning again keeps the bytes already reserved and takes no second place, even when the
    // account is full.
    if (requests.has(requestId)) return 'ok';
    if (requests.size >= this.#limits.maxRequestsPerAccount) return 'dc_chunk_account_request_limit';
    requests.set(requestId, 0);
    return 'ok';
  }

  reserve(accountId: string, requestId: string, bytes: number): 'ok' | DcChunkCode {
    const account = this.#accounts.get(accountId);
    const reserved = account?.requests.get(requestId);
    if (account === undefined || reserved === undefined || bytes <= 0) return 'ok';
    // Reaching the limit exactly is allowed: at 8_339_456 bytes a chunk of 49_152 still fits, and
    // the next byte is refused. A refusal changes nothing.
    if (account.bytes + bytes > this.#limits.maxBytesPerAccount) return 'dc_chunk_account_buffer_limit';
    account.requests.set(requestId, reserved + bytes);
    account.bytes += bytes;
    return 'ok';
  }

  /** The request is whole: its chunks are held no longer, but it still counts as under way. */
  reassembled(accountId: string, requestId: string): void {
    const account = this.#accounts.get(accountId);
    const reserved = account?.requests.get(requestId);
    if (account === undefined || reserved === undefined) return;
    account.bytes -= reserved;
    // Zero instead of deletion keeps the request's place, and stops `finish` from subtracting the
    // same bytes twice.
    account.requests.set(requestId, 0);
  }

  finish(accountId: string, requestId: string): void {
    // Must precede the deletion, which would lose the number of bytes to give back.
    this.reassembled(accountId, requestId);
    const account = this.#accounts.get(accountId);
    account?.requests.delete(requestId);
    if (account?.requests.size === 0) this.#accounts.delete(accountId);
  }

  stats(accountId: string): { readonly requests: number; readonly bytes: number } {
    const account = this.#accounts.get(accountId);
    return { requests: account?.requests.size ?? 0, bytes: account?.bytes ?? 0 };
  }

  accountIds(): readonly string[] {
    return [...this.#accounts.keys()];
  }

  close(): void {
    this.#accounts.clear();
  }

  /**
   * Stores the account it creates, so only `begin` uses it; the other methods look up without
   * leaving empty accounts behind.
   */
  #state(accountId: string): Account {
    const account = this.#accounts.get(accountId) ?? { requests: new Map<string, number>(), bytes: 0 };
    this.#accounts.set(accountId, account);
    return account;
  }
}
