// Opens a file of an older session when its user asks for it, in the cheapest way that the road allows.
import { wait } from '../../../../lib/clock';
import { abortError, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isWhole, textOr } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { isSha256, sha256Hex } from '../../../../lib/sha256';
import { decodeBase64, encodeBase64 } from '../../../../shared/mobile-net-core/base64';
import { failureCode } from '../clients/model/failure-code';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { admitChatAttachment } from './model/admit-chat-attachment';
import { relayLimitNotice } from './model/relay-facts';
import { refusalText } from './model/way-words';

export interface OriginalFile {
  /** Missing when the computer has kept none. */
  readonly assetId?: string | undefined;
  readonly mime: string;
  readonly size?: number | undefined;
}

interface OpenOptions {
  readonly signal: AbortSignal;
  /** Shows what it costs; a user who declines has cancelled. */
  readonly confirm: (lines: readonly string[]) => Promise<boolean>;
  /** The trial allowance is used for it. */
  readonly onFree?: () => void;
}

/** How many bytes the computer answers at a time. */
const PIECE_BYTES = 24_576;
/** The computer takes its time to bring a file to the pool. */
const POLL_MS = 1500;

export function createOriginals(core: Core, ask: Ask<'computer' | 'assets' | 'pool' | 'allowance' | 'pushedFiles'>) {
  const { clock } = core;
  const words = () => deviceCopy().workHistory;
  const lacking = () => tellUser(words().noOriginal, { code: 'no_original' });

  /** The computer leaves it in the paid pool, and the phone fetches it there. */
  const throughPool = async (assetId: string, size: number, job: ReturnType<Core['captureAssetScope']>, options: OpenOptions) => {
    const { signal, confirm, onFree } = options;
    const readQuote = async () => job.take(await ask.pool.quote(size, signal));
    const quote = await readQuote();
    if (quote.isFree) onFree?.();
    else if (!(await ask.pool.agreeToPrice(quote, readQuote, async ({ lines }) => (await confirm(lines)) && job.take(true))))
      throw abortError('heavy_declined');
    const action = quote.isFree ? 'heavy-experience' : 'heavy-confirmed';
    for (;;) {
      signal.throwIfAborted();
      const once = () => ask.computer.read((calls) => calls.openHistoryAttachment(assetId, action, signal));
      const { pending, transferId } = fieldsOf(job.take(await lastingRead(once, () => signal.aborted || !job.isCurrent())));
      if (pending === true) await wait(clock, POLL_MS, signal);
      else if (typeof transferId === 'string') return ask.pool.historyFile(transferId, assetId);
      else throw lacking();
    }
  };

  /** The computer sends it by itself. Null when the paid pool has to bring it. */
  const overRelay = async (assetId: string, signal: AbortSignal): Promise<string | null> => {
    const once = () => ask.computer.read((calls) => calls.openHistoryAttachment(assetId, 'medium', signal));
    const reply = await once().catch((error: unknown) => {
      if ([402, 429].includes(Number(fieldsOf(error)['status']))) return null;
      throw error;
    });
    if (reply === null) return null;
    const reservationId = textOr(fieldsOf(reply)['reservationId'], '');
    if (reservationId === '') throw lacking();
    const delivery = await ask.pushedFiles.waitForRelayDelivery(reservationId, signal);
    // It may be here although the computer has not heard so.
    if (delivery === 'received' || (await ask.assets.probeLocal(assetId)) !== null)
      return ask.assets.ensureLocal(assetId, 'history-attachment');
    // Nobody pays for what the relay still counts.
    if (delivery !== 'released' && !(await ask.allowance.release(reservationId))) throw tellUser(words().failure);
    const { road } = core.captureAssetScope();
    if (road === 'lan' || road === 'direct') return ask.assets.ensureLocal(assetId, 'history-attachment');
    if (road !== 'relay') throw tellUser(words().offline);
    return null;
  };

  /** As far as the link service says. In a build that names none the pool brings them. */
  const isCarried = async (size: number, signal: AbortSignal): Promise<boolean> => {
    if (ask.allowance.getRelayQuotaFacts() === null) await ask.allowance.refreshRelayQuota(signal);
    const facts = ask.allowance.getRelayQuotaFacts();
    return facts !== null && facts.congestion === undefined && size <= facts.mediumRemainingBytes;
  };

  const openNow = async ({ assetId, mime, size: known }: OriginalFile, options: OpenOptions): Promise<string> => {
    const { signal } = options;
    if (!isSha256(assetId)) throw lacking();
    const job = core.captureAssetScope();
    if ((await ask.assets.probeLocal(assetId)) !== null || job.road === 'lan' || job.road === 'direct')
      return ask.assets.ensureLocal(assetId, 'history-attachment');
    if (job.road !== 'relay' && job.road !== 'tunnel') throw tellUser(words().offline);

    const question = async (action: string, offset?: number) =>
      fieldsOf(job.take(await ask.computer.read((calls) => calls.openHistoryAttachment(assetId, action, signal, offset))));
    const facts = known === undefined ? await question('metadata') : { size: known, mime };
    const { size } = facts;
    if (!isWhole(size) || size === 0 || facts['mime'] !== mime) throw lacking();
    const choice = admitChatAttachment({ size, isImage: mime.startsWith('image/') }, { road: job.road, smallImageCount: 0 });
    if ('refused' in choice) throw tellUser(refusalText(choice.refused));
    if (choice.way !== 'small') {
      const sent = choice.way === 'relay' && (await isCarried(size, signal)) ? await overRelay(assetId, signal) : null;
      return sent ?? throughPool(assetId, size, core.captureAssetScope(), options);
    }

    const limits = ask.allowance.getRelayQuotaFacts();
    if (limits?.congestion !== undefined) throw tellUser(relayLimitNotice(limits, clock.wall()).title);
    const bytes = new Uint8Array(size);
    for (let offset = 0; offset < size; offset += PIECE_BYTES) {
      const piece = await question('small', offset);
      const data = decodeBase64(textOr(piece['data'], ''));
      const isAsked = piece['offset'] === offset && piece['size'] === size && piece['mime'] === mime;
      if (!isAsked || data.length !== Math.min(PIECE_BYTES, size - offset)) throw lacking();
      bytes.set(data, offset);
    }
    if (sha256Hex(bytes) !== assetId) throw lacking();
    return `data:${mime};base64,${encodeBase64(bytes)}`;
  };

  return {
    /** Answers where it lies on the phone, or a small picture as a data URL. Its failures are texts for the user. */
    async openOriginal(file: OriginalFile, options: OpenOptions): Promise<string> {
      for (const owner = core.cacheOwner(); ;) {
        try {
          return await openNow(file, options);
        } catch (error) {
          // The phone has found another road meanwhile: there it may come for nothing.
          const isOpen = !options.signal.aborted && core.active() && core.cacheOwner() === owner;
          if (failureCode(error) !== 'road_changed' || !isOpen) throw error;
        }
      }
    },
  };
}
