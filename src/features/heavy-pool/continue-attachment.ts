// A draft's file that no other road carries now: through the paid pool to the computer, which names it for the prompt.
//
// Nothing of it is kept on the phone. The same file of the same draft is the same order, so a repetition costs nothing.
import { abortError } from '../../../lib/coded-error';
import { sha256HexOfText } from '../../../lib/sha256';
import { readParts, POOL } from '../../../shared/heavy-pool/transfer';
import type { FileTransfers } from '../../platform/file-transfers/port';
import { deviceCopy } from '../control-plane/core/copy/copy';
import { isStagingRef } from '../control-plane/prompts/model/file-place';
import { type HeavyAccess, isDone, refused } from './access';
import type { HeavyQuoteView } from './model/quote';
import { agreeToPrice, readHeavyQuote } from './read-quote';
import { uploadParts } from './upload-parts';

/** Asks the user, who may take their time. An answer after the signal counts for nothing. */
type ConfirmHeavy = (quote: HeavyQuoteView, signal: AbortSignal | undefined) => Promise<boolean>;

export interface HeavyAttachment {
  readonly file: {
    readonly uri: string;
    readonly name: string;
    readonly mime: string;
    readonly size: number;
    readonly sha256: string;
  };
  /** Names this file of this draft. */
  readonly reservationId: string;
  /** Even if the trial allowance covers it. */
  readonly requireInitialConsent: boolean;
  readonly confirm: ConfirmHeavy;
  readonly signal?: AbortSignal | undefined;
  readonly onSent?: (bytes: number) => void;
}

/** The computer may be slow to fetch it. */
const HAND_OVER_MS = 30_000;

/** Answers the computer's name for the file. A user who declines has cancelled. */
export async function continueHeavyAttachment(
  access: HeavyAccess,
  transfers: FileTransfers,
  { file, reservationId, requireInitialConsent, confirm, signal, onSent }: HeavyAttachment,
): Promise<string> {
  const words = deviceCopy().heavy.transfer;
  const { uri, name, mime, size, sha256 } = file;
  const input = { name, mime, size, sha256, requestId: sha256HexOfText(`${reservationId}:${sha256}`) };
  const order = (balance: 'experience' | 'confirmed') => access.request(`${POOL}/continue-${balance}`, { method: 'POST', input, signal });
  const agree = async (quote: HeavyQuoteView) => {
    const ask = async (asked: HeavyQuoteView) => {
      const isAgreed = await confirm(asked, signal);
      signal?.throwIfAborted();
      return isAgreed;
    };
    if (!(await agreeToPrice(quote, () => readHeavyQuote(access, size, signal), ask))) throw abortError('heavy_declined');
  };

  const quote = await readHeavyQuote(access, size, signal);
  if (requireInitialConsent) await agree(quote);
  let ordered = await order(requireInitialConsent ? 'confirmed' : 'experience');
  if (ordered.status === 402 && !requireInitialConsent) {
    await agree(await readHeavyQuote(access, size, signal));
    ordered = await order('confirmed');
  }
  if (!isDone(ordered.status)) throw refused(words.order, ordered.status);
  const { transfer } = ordered.fields;
  const parts = readParts(transfer, size);
  if (parts === null) throw refused(words.receipt, ordered.status);
  const isThere = (transfer as { readonly state?: unknown }).state === 'complete';
  if (!isThere) await uploadParts({ access, transfers, uri, parts, signal, ...(onSent === undefined ? {} : { onSent }) });

  const path = `/api/v1/mobile/devices/${encodeURIComponent(access.deviceId)}/agent/mobile/heavy-attachment`;
  const received = await access.request(path, { method: 'POST', input: { transferId: parts.id }, signal, timeoutMs: HAND_OVER_MS });
  if (!isDone(received.status)) throw refused(words.pcReceipt, received.status);
  const { stagingRef } = received.fields;
  if (!isStagingRef(stagingRef)) throw refused(words.pcInvalid, received.status);
  return stagingRef;
}
